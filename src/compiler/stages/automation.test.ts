/*
 * Runs the automation stage on small planned shows and reads the written envelopes back from the
 * resulting set text. The cases cover songs with different tempos, songs with one shared tempo,
 * and stem lanes whose faders and switches change between songs. The lane case feeds the first
 * run's output into a second run, so it also shows that a rerun replaces the earlier envelopes
 * instead of adding to them.
 */
import { expect, test } from "vitest";
import { planShow, type SongOfShow } from "../../../test/plannedShow.ts";
import { readAutomation, readManual } from "../../../test/setAutomation.ts";
import { editedSet, stageInput } from "../../../test/stageInput.ts";
import { tell } from "../../core/messages.ts";
import { findMaxIdInUse, readNextPointeeId } from "../../live-set/ids.ts";
import { setText } from "../../live-set/openSets.ts";
import { findTagBlock } from "../../live-set/tagBlocks.ts";
import { findTrackByName } from "../../live-set/tracks.ts";
import type { StageInput } from "../compileStage.ts";
import { compileAutomation } from "./automation.ts";

/**
 * The given changes are spread last, so a case that passes its own options replaces the permission
 * flag as well.
 */
function compile(songs: SongOfShow[], changes: Partial<StageInput> = {}) {
	const show = planShow(songs);
	const options = { allowUnverifiedAutomationWrite: true };
	const result = editedSet(compileAutomation, stageInput(show, { options, ...changes }));
	return {
		...result,
		timeline: show.timelinePlan,
		main: findTagBlock(result.xml, "MainTrack")?.content ?? "",
	};
}

test("every song plays at the tempo at which it was laid out, also one that nobody is sure of", () => {
	const { main, timeline, xml } = compile([{ bpm: 90 }, { bpm: null }, { bpm: 140.5, placementGapBars: 0 }]);
	const [first, unsure, last] = timeline.songs.map(({ startBeat }) => startBeat);
	// Each new tempo has a point with the old value 0.001 beat before it, which makes the tempo
	// jump at the song start instead of gliding there from the song before. The song without a bpm
	// counts as 120.
	expect(readAutomation(main, "Tempo")).toEqual([
		"-63072000:90",
		`${first}:90`,
		`${Number(unsure) - 0.001}:90`,
		`${unsure}:120`,
		`${Number(last) - 0.001}:120`,
		`${last}:140.5`,
	]);
	expect(readManual(main, "Tempo")).toBe("90");
	expect(readNextPointeeId(xml)).toBeGreaterThan(findMaxIdInUse(xml));
});

test("songs at one tempo need no changes, and the user hears of it", () => {
	const { main, report } = compile([{ bpm: 100 }, { bpm: 100 }]);
	expect(readAutomation(main, "Tempo")).toEqual(["-63072000:100"]);
	expect(report).toMatchObject({
		tempoAutomationWriteStatus: "initial_only",
		tempoCollapseWarning: tell("one_tempo_for_all"),
		warnings: ["tempo_single_for_all_songs:initial_only"],
	});
});

test("a lane follows its stems, and nothing is left of an earlier run", () => {
	// Bass takes its mute from the first song in both songs, so it stays constant while the drums
	// can change.
	const show = (muted: boolean[], volumeDb: number) =>
		muted.map((isMuted) => ({
			durationSeconds: 100,
			stems: [
				{ role: "drums" as const, muted: isMuted, volumeDb },
				{ role: "bass" as const, muted: muted[0] },
			],
		}));
	const first = compile(show([true, false], -3));
	const second = compile(show([false, false], 0), { set: setText(first.xml) });
	const lanes = [first, second].map(({ xml }) =>
		["Drums 1", "Bass 1"].map((name) => {
			const track = findTrackByName(setText(xml).tracks, name)?.xml ?? "";
			return [
				readManual(track, "Speaker"),
				readAutomation(track, "Speaker"),
				readAutomation(track, "Volume"),
			];
		}),
	);
	// In the first run the drums are off in song one and on from beat 220, and two points at 220
	// make a hard switch. A fader at -3 dB is 10^(-3/20) = 0.707946. A lane that never changes
	// gets just its manual value and no envelope, hence the undefined entries.
	expect(lanes).toEqual([
		[
			["false", ["-63072000:false", "220:false", "220:true"], ["-63072000:0.707946"]],
			["false", undefined, undefined],
		],
		[
			["true", undefined, undefined],
			["true", undefined, undefined],
		],
	]);
	// Bass 1 counts as a written mute lane although it has only a manual value.
	expect(first.report).toMatchObject({
		trackVolumeAutomationWriteStatus: "written:1",
		trackMuteAutomationWriteStatus: "written:2",
	});
	// Two of the four are the Speaker and Volume envelopes that the first run put on Drums 1.
	expect(second.report).toMatchObject({ removedReferenceAutomationEnvelopeCount: 4 });
});
