import { beforeEach, expect, test } from "vitest";
import { createStemMeasurement } from "../../core/project/songModel.ts";
import { createSetlistSong, type SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { state, subscribe, update } from "../store.ts";
import {
	activeSong,
	changeHeardStems,
	clearPlacementOverride,
	commitKey,
	mutateActiveSong,
	setAsetColor,
	setAsetDesc,
	setAsetTags,
	setBpm,
	setClick,
	setDuration,
	setPlacementGap,
	setStemRole,
	togglePlacementOverride,
	updateTimeSig,
} from "./songCommands.ts";

beforeEach(() => {
	const stem = { id: "kick", fileName: "Kick.wav", path: "/Kick.wav", role: "Drums" };
	const sections = [{ name: "Chorus 1", startSeconds: 60.04, endSeconds: 90, confidence: 1 }];
	update({ songs: [createSetlistSong({ id: "song", stems: [stem], sections })], activeSongId: "song" });
});

const entries: [string, (entry: string) => void, (song: SetlistSong) => unknown, Record<string, unknown>][] =
	[
		[
			"tempo",
			setBpm,
			({ bpm }) => bpm,
			{ "": null, " ": null, abc: null, 301: 300, "87,5": 87.5, "63.994": 63.99, x: 63.99, "19.9": 63.99 },
		],
		[
			"length",
			setDuration,
			({ durationSeconds }) => durationSeconds,
			{
				"3:30": 210,
				"4;30": 210,
				"4:3": 210,
				"-1:00": 210,
				"1:02:03": 3723,
				90: 90,
				"4.30": 270,
				"1:": 60,
				"0:00": 0,
				"": 0,
			},
		],
		[
			"gap",
			setPlacementGap,
			({ placementGapBars }) => placementGapBars,
			{ "-20": -16, x: -16, "": 0, "3,6": 4, 100: 64 },
		],
		[
			"colour",
			setAsetColor,
			({ ableSet }) => ableSet?.color,
			{ "Blue ": "blue", magenta: "blue", "": undefined },
		],
		[
			"tags",
			setAsetTags,
			({ ableSet }) => ableSet?.tags?.join("|"),
			{
				"#worship,fast  ##live": "worship|fast|#live",
				[`${"x ".repeat(20)}`]: "x|".repeat(16).slice(0, -1),
				" , ": undefined,
			},
		],
	];
test.each(entries)("what an entry for a song's %s becomes", (_, store, stored, expected) => {
	const becomes = Object.keys(expected).map((entry) => {
		store(entry);
		const song = activeSong();
		return [entry, song && stored(song)];
	});
	expect(Object.fromEntries(becomes)).toEqual(expected);
});

test.each([
	["0", "", "4/4"],
	["7", "8", "7/8"],
	["40", "4", "32/4"],
	["-3", "8", "1/8"],
])("time signature %s / %s is %s", (numerator, denominator, expected) => {
	updateTimeSig(numerator, denominator);
	expect(activeSong()).toMatchObject({ timeSignature: expected, timeSignatureSource: "user" });
});

test.each([
	["6/4 6/8 4/4", "4/4", [58, 87, 58]],
	["4/8 12/8 11/8 4/4", "4/4", [58, 87, 58, 58]],
	["9/4 9/8", "3/4", [58, 87]],
	// It was heard in quarters.
	["6/4 6/8", "3/4", [58, 58]],
])("a measured tempo in %s, heard as %s", (meters, heardMeter, tempos) => {
	const heard = { bpm: 58, meter: heardMeter };
	const tempoIn = (bpmSource: "audio" | "user") => {
		mutateActiveSong((song) => Object.assign(song, { bpm: 58, bpmSource, timeSignature: heardMeter, heard }));
		return meters.split(" ").map((meter) => {
			const [beats = "", beatValue = ""] = meter.split("/");
			updateTimeSig(beats, beatValue);
			return activeSong()?.bpm;
		});
	};
	expect(tempoIn("audio")).toEqual(tempos);
	expect(tempoIn("user")).toEqual(tempos.map(() => 58));
});

test("changed stems make a measured analysis outdated, and nothing else", () => {
	mutateActiveSong((song) => Object.assign(song, { bpm: 120, bpmSource: "hint" }));
	setStemRole("kick", "Bass");
	expect(activeSong()?.stems[0]?.role).toBe("Bass");
	expect(activeSong()?.analysisStale).toBeUndefined();
	setBpm("120");
	setStemRole("kick", "Drums");
	expect(activeSong()?.analysisStale).toBe(true);
});

test("no song is shorter than its stems", () => {
	mutateActiveSong(({ stems: [kick] }) => Object.assign(kick ?? {}, { durationSeconds: 200 }));
	const lengths = ["3:00", "4:00", ""].map((entry) => {
		setDuration(entry);
		return activeSong()?.durationSeconds;
	});
	expect(lengths).toEqual([200, 240, 200]);
});

test("a song's own gap begins with the project's", () => {
	togglePlacementOverride();
	expect(activeSong()?.placementGapBars).toBe(state.project.settings.songGapBars);
	togglePlacementOverride();
	expect(activeSong()?.placementGapBars).toBeNull();
	setPlacementGap("0");
	togglePlacementOverride();
	expect(activeSong()?.placementGapBars).toBeNull();
	clearPlacementOverride();
	expect(activeSong()?.placementGapBars).toBeNull();
});

test("keeps what else was set", () => {
	commitKey("F#", "Minor");
	setClick({ noteValue: "1/8" });
	setClick({ countIn: "2" });
	setAsetColor("red");
	setAsetDesc(" Capo 1 ");
	setAsetColor("");
	expect(activeSong()).toMatchObject({
		key: "F# Min",
		click: { noteValue: "1/8", countIn: "2" },
		ableSet: { description: "Capo 1" },
	});
});

test("where no click is generated, the one that came with the song plays", () => {
	const [stem] = activeSong()?.stems ?? [];
	if (!stem) return expect.fail();
	const audioAnalysis = createStemMeasurement({ clickBeats: [[0, 60, 120]] });
	const ownClick = {
		...stem,
		id: "click",
		path: "/Click.wav",
		role: "Click",
		isOwnClick: true,
		audioAnalysis,
	};
	mutateActiveSong((song) => Object.assign(song, { bpm: 120, durationSeconds: 60, ownClick }));
	const playedWith = (enabled: boolean) => {
		setClick({ enabled });
		return activeSong()?.stems.map(({ role }) => role);
	};
	expect([playedWith(false), playedWith(true)]).toEqual([["Drums", "Click"], ["Drums"]]);
});

test("without a chosen song nothing changes and nobody is told", () => {
	update({ activeSongId: null });
	let told = 0;
	const stop = subscribe(() => {
		told += 1;
	});
	setBpm("100");
	stop();
	expect(told).toBe(0);
});

test("a guide, or the click that came with the song, changes nothing of what was heard", () => {
	const stem = { id: "keys", fileName: "Keys.wav", path: "/Keys.wav", role: "Keys" };
	const click = { ...stem, id: "click", path: "/Click.wav", role: "Click" };
	const isOutdatedBy = (change: (song: SetlistSong) => void) => {
		const heard = { bpm: 120, bpmSource: "audio", ownClick: click } as const;
		const song = createSetlistSong({ ...heard, stems: [stem] });
		changeHeardStems(song, () => change(song));
		return song.analysisStale ?? false;
	};
	const isOutdatedWith = (role: string) =>
		isOutdatedBy(({ stems }) => stems.push({ ...stem, id: role, path: `/${role}.wav`, role }));
	expect(["Guide Vocals", "Click", "Bass"].map(isOutdatedWith)).toEqual([false, false, true]);
	expect(isOutdatedBy((song) => Object.assign(song, { ownClick: null }))).toBe(true);
});
