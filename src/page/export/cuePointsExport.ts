import { errorMessage } from "../../core/errorMessage.ts";
import type { CuePointsSongResult } from "../../exports/cuePoints/cuePointsRecords.ts";
import type { CuePointsExportPayload } from "../../exports/exportPayloads.ts";
import type { CuesBesideSet } from "../../main/bridge.ts";
import { buildDeskProject, type DeskProject } from "../../planning/setlist/deskProject.ts";
import { hasRoomForTimecode } from "../../writers/timecode/canonicalSlotPlan.ts";
import { gigLoom } from "../bridge.ts";
import { hideNotice, showNotice } from "../notices.ts";
import { noticeNewBounces } from "../setlist/newBounces.ts";
import { state, update } from "../store.ts";
import { t } from "../texts/texts.ts";
import { markCuePointsExportDone } from "./deskExports.ts";
import { explainSong, failureOf, isDeskExportRefused, tellOfBackups } from "./deskSongs.ts";

/** All that there is to choose is the folder. */
export async function openCuePointsExport(): Promise<void> {
	const title = t("cue.export.title");
	const { songs, project } = state;
	if (!gigLoom.cuepoints) return showNotice("error", title, t("cue.export.unavailable"));
	if (isDeskExportRefused(title)) return;
	if (!hasRoomForTimecode(songs.length)) return showNotice("error", title, t("cue.export.dayFull"));
	const { sampleRate, bitDepth } = project.settings;
	update({ cuePointsSong: 0 });
	let stopListening: (() => void) | undefined;
	try {
		const folder = await gigLoom.cuepoints.pickOutputDir();
		if (!folder.ok) throw new Error(folder.message);
		const { path: outputDir } = folder;
		if (!outputDir) return;
		hideNotice();
		update({ cuePointsSong: 1 });
		stopListening = gigLoom.onDeskExportProgress?.(({ song }) => update({ cuePointsSong: song }));
		await noticeNewBounces();
		const desk = { project: buildDeskProject(songs), projectPath: project.path };
		const request = { ...desk, outputDir, options: { sampleRate, bitDepth } };
		const answer = await gigLoom.cuepoints.exportBundle(request);
		if (answer.ok) {
			markCuePointsExportDone(desk.project);
			tellOfSongs(answer, request);
		} else showNotice("error", title, t("cue.export.failed"), { detail: failureOf(answer) });
	} catch (error) {
		const detail = failureOf({ error: errorMessage(error) });
		showNotice("error", title, t("cue.export.failed"), { detail });
	} finally {
		stopListening?.();
		update({ cuePointsSong: null });
	}
}

async function tellOfSongs(
	answer: CuesBesideSet,
	{ project, outputDir }: CuePointsExportPayload,
): Promise<void> {
	const { exported, isWhole, notes, detail } = describeBundle(answer, project);
	const tell = (outcome: string) => {
		const message = [outcome, ...notes].join(" ");
		showNotice(isWhole ? "success" : "error", t("cue.export.title"), message, { detail });
	};
	if (exported === 0) return tell(t("cue.export.failed"));
	tell(t("cue.export.success", { n: exported }));
	const place = `${outputDir}/CuePoints`;
	const opened = await gigLoom.revealFileInFinder?.({ path: place });
	if (!opened?.ok) tell(t("cue.export.place", { n: exported, place }));
}

/** The bundle counts as much as it has audio: cues alone give the operator no track. */
function describeBundle(
	{ cuepoints, lightshow, setFrameRate }: CuesBesideSet,
	{ songs: planned }: DeskProject,
) {
	const songs = cuepoints?.songs ?? [];
	const fps = cuepoints?.options.frameRate ?? 0;
	const isAtOtherRate = setFrameRate !== undefined && setFrameRate !== fps;
	const mixOf = ({ slotIndex }: CuePointsSongResult) => lightshow?.songResults[slotIndex];
	const faultsOf = (song: CuePointsSongResult) => {
		const mix = mixOf(song);
		return [mix && explainSong(mix), song.error && failureOf(song)].filter(Boolean).join(" · ");
	};
	const silent = songs.filter(({ songWav }) => songWav === null);
	const incomplete = songs.filter((song) => song.songWav !== null && faultsOf(song));
	const cut = songs.filter(({ slotIndex, cueCount }) => {
		return cueCount < (planned[slotIndex]?.sections.length ?? 0);
	});
	const empty = songs.filter(({ slotIndex, songWav }) => {
		return songWav !== null && planned[slotIndex]?.sections.length === 0;
	});
	const exported = songs.length - silent.length;
	// A speech between two songs has no audio, and needs none.
	const lacksNothing = silent.every((song) => mixOf(song)?.status === "skipped");
	const notes = [
		isAtOtherRate && t("cue.export.rate", { fps, setFps: setFrameRate }),
		silent.length > 0 && t("cue.export.silent", { songs: namesOf(silent) }),
		incomplete.length > 0 && t("cue.export.incomplete", { songs: namesOf(incomplete) }),
		cut.length > 0 && t("cue.export.cut", { songs: namesOf(cut) }),
		empty.length > 0 && t("cue.export.empty", { songs: namesOf(empty) }),
		tellOfBackups(lightshow, cuepoints),
	];
	const reasons = [...silent, ...incomplete].map((song) => `${song.songName}: ${faultsOf(song)}`);
	return {
		exported,
		isWhole:
			exported > 0 &&
			!isAtOtherRate &&
			lacksNothing &&
			[incomplete, cut, empty].every(({ length }) => length === 0),
		notes: notes.filter(Boolean),
		detail: reasons.join("\n") || null,
	};
}

function namesOf(songs: readonly CuePointsSongResult[]): string {
	return songs.map(({ songName }) => songName).join(", ");
}
