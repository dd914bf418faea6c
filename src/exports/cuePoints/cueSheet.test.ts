import { expect, test } from "vitest";
import { resolveLightshowSlotPlan } from "../../writers/timecode/slotPlanner.ts";
import { buildCueRows, formatCueCsv, formatCueTab } from "./cueSheet.ts";

/** Sections of one song as "name@seconds". */
function cuesFor(sections: string[], { songSeconds = 0, slotMinutes = 60, frameRate = 25, song = 0 } = {}) {
	const plan = resolveLightshowSlotPlan(2, { frameRate, slotMinutesOverride: slotMinutes });
	const slot = plan.songSlots[song] ?? expect.fail("no slot");
	return buildCueRows({
		slot,
		slotMinutes,
		frameRate,
		sections: sections.map((section) => {
			const [name = "", seconds] = section.split("@");
			return { name, startSeconds: Number(seconds) };
		}),
		songDurationSeconds: songSeconds,
	});
}

test.each([
	["a cue is on the nearest frame", ["Solo@61.5"], {}, ["01:01:01:13 Solo"]],
	["29.97 counts thirty frames", ["Solo@1"], { frameRate: 29.97, song: 1 }, ["02:00:01:00 Solo"]],
	[
		"each cue has a frame of its own, in order of time",
		["C@10.06", "A@10", " @10.01", "Early@-1"],
		{},
		["01:00:00:00 Early", "01:00:10:00 A", "01:00:10:01 Section 3", "01:00:10:02 C"],
	],
])("%s", (_, sections, options, expected) => {
	const { rows, warnings } = cuesFor(sections, options);
	expect(rows.map(({ timecode, label }) => `${timecode} ${label}`)).toEqual(expected);
	expect(rows.map(({ cueId }) => cueId)).toEqual(expected.map((_, index) => index + 1));
	expect(warnings).toEqual([]);
});

test("what the song's audio or timecode does not reach is named and left out", () => {
	const sections = ["Intro@0", "Outro@900"];
	const late = cuesFor(sections, { slotMinutes: 15, songSeconds: 1000 });
	const over = cuesFor(sections, { songSeconds: 900 });
	for (const { rows } of [late, over]) expect(rows.map(({ label }) => label)).toEqual(["Intro"]);
	expect(late.warnings).toEqual([expect.stringMatching(/"Outro" at 900.000s .* slot \(15 min\)/)]);
	expect(over.warnings).toEqual([expect.stringContaining("song end (900.000s)")]);
	expect(cuesFor([])).toEqual({ rows: [], warnings: ["No sections to export"] });
});

test("a section can tell its beat and tempo in place of its seconds, and is named when it tells neither", () => {
	const sections = [
		{ name: "Verse", startBeat: 4, bpm: "120" },
		{ name: "Chorus", localStartBeat: 9, bpm: 120 },
		{ name: "Outro", startBeat: 16 },
	];
	const { rows, warnings } = buildCueRows({ slot: { tcStartFrames: 0 }, sections, frameRate: 25 });
	expect(rows.map(({ timecode }) => timecode)).toEqual(["00:00:02:00", "00:00:04:00"]);
	expect(warnings).toEqual([expect.stringContaining('"Outro"): cannot resolve start time')]);
});

test("a sheet has no field that its format could misread", () => {
	const { rows } = cuesFor(['Stop, "now"\t!@2']);
	const header = "Timecode,Label,CueType,CueID,Fade";
	expect(formatCueCsv(rows)).toBe(`${header}\r\n01:00:02:00,"Stop, ""now""\t!",Lighting,1,+\r\n`);
	const [columns, row] = formatCueTab(rows).split("\r\n");
	expect(columns).toBe(header.replaceAll(",", "\t"));
	expect(row).toBe('01:00:02:00\tStop, "now" !\tLighting\t1\t+');
});
