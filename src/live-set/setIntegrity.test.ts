/*
 * Writes small sets into a temporary folder and checks what the inspection finds in them. One set
 * serves as the default for all cases, and each case overwrites the same show file before it is
 * inspected. The sound set comes first; the others each differ from it in one respect, so that a
 * single finding makes them fail.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { packAlsXml } from "./setFile.ts";
import { inspectFinalAlsIntegrity } from "./setIntegrity.ts";

/**
 * Thirteen groups: the last two have names that nothing asks for and only bring the count up to
 * what the layout needs.
 */
const GROUPS = [
	..."BACKINGTRACKS + VI,DRUMS,INSTRUMENTAL,BACKGROUND VOCALS,BASS,LEAD VOCAL,LISTEN ONLY,SOUNDCHECK".split(
		",",
	),
	..."11 CLICK,12 CUE,8 LTC TIMECODE,More,Even more".split(","),
];
const LANES = ["CLICK", "Guide +GUIDE", "Drums 1", "Inst 1", "BV 1", "Bass 1", "LV 1"];

function makeSet(groups: readonly string[], lanes: readonly string[]): string {
	const track = (type: string) => (name: string) =>
		`<${type}><Name><EffectiveName Value="${name}" /></Name></${type}>`;
	// The clip's name holds a starter track's name and the direct writer's prefix. Neither may be
	// counted, since only the names of tracks matter.
	const clip = '<AudioClip><Name Value="Song 4-Audio.wav, GIG LOOM - " /></AudioClip>';
	const tracks = [...groups.map(track("GroupTrack")), ...lanes.map(track("AudioTrack"))].join("");
	return `<LiveSet><Tracks>${tracks}<ReturnTrack>${clip}</ReturnTrack></Tracks></LiveSet>`;
}

const folder = temporaryFolder(afterAll);
beforeAll(() => {
	writeFileSync(join(folder, "default.als"), packAlsXml(makeSet(GROUPS, ["1-MIDI"])));
});

function inspect(data: string | Uint8Array, profile?: string) {
	const finalAlsPath = join(folder, "show.als");
	writeFileSync(finalAlsPath, data);
	return inspectFinalAlsIntegrity({ finalAlsPath, defaultAlsPath: join(folder, "default.als"), profile });
}

test("a built set has the reference layout, whatever its clips are called", () => {
	expect(inspect(packAlsXml(makeSet(GROUPS, LANES)))).toMatchObject({
		ok: true,
		finalFileEqualsDefault: false,
		groupTrackCount: 13,
		audioTrackCount: 7,
		returnTrackCount: 1,
		audioClipCount: 1,
		missingRequiredGoldTracks: [],
		error: null,
	});
});

// Without "CLICK" the group "11 CLICK" is still there, but names are compared whole. With twelve
// groups every required name is present, so only the count fails.
test.each([
	["a group is missing", GROUPS.slice(1), LANES, { missingRequiredGoldTracks: ["BACKINGTRACKS + VI"] }],
	["a name only occurs inside others", GROUPS, LANES.slice(1), { missingRequiredGoldTracks: ["CLICK"] }],
	["there are too few groups", GROUPS.slice(0, 12), LANES, { goldStructureDetected: true }],
	["a starter track is left", GROUPS, [...LANES, "4-Audio"], { defaultStarterTracksPresent: ["4-Audio"] }],
	["the direct writer was there", GROUPS, [...LANES, "GIG LOOM - Opener"], { gigLoomPrefixTrackCount: 1 }],
])("a set is not sound when %s", (_what, groups, lanes, finding) => {
	expect(inspect(makeSet(groups, lanes))).toMatchObject({ ok: false, ...finding });
});

test("other profiles only ask for a set that is not the default one", () => {
	expect(inspect("<LiveSet />", "OTHER").ok).toBe(true);
	// The same text packed the same way gives the same bytes as the default set, so the hashes
	// agree.
	expect(inspect(packAlsXml(makeSet(GROUPS, ["1-MIDI"])), "OTHER")).toMatchObject({
		ok: false,
		finalFileEqualsDefault: true,
	});
});

test("missing and damaged sets are reported", () => {
	expect(inspectFinalAlsIntegrity({ finalAlsPath: join(folder, "none.als") }).error).toBe(
		"final_als_missing",
	);
	// The gzip mark survives the cut, so unpacking is tried and throws. That happens before the
	// hash is taken, which therefore stays null.
	const damaged = inspect(packAlsXml("<LiveSet />").subarray(0, 15));
	expect(damaged).toMatchObject({ ok: false, finalFileHash: null });
	expect(damaged.error).toBeTruthy();
});
