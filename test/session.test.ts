/*
 * Exports two shows once, then builds sessions into the project of the first, mostly through a
 * desk that passes requests on as JSON, and reads the resulting set back from disk. The tests
 * share that project, so each successful build replaces the set that the next test finds. The
 * plans that the export left there are the input of every build; a test that damages one has to
 * put it back. Places are in beats, and most expected numbers follow from the lengths, tempos and
 * gap set before the tests.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { resolveWritePath } from "../src/core/project/projectLayout.ts";
import { packAlsXml, readAlsXml } from "../src/live-set/setFile.ts";
import { findTagBlocks, readAttrValue } from "../src/live-set/tagBlocks.ts";
import { collectTopLevelTracks, findTrackByName } from "../src/live-set/tracks.ts";
import { requests } from "../src/main/bridge.ts";
import { registerSessionRequests } from "../src/main/requests/sessionRequests.ts";
import type { SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { sha256 } from "../src/services/digest.ts";
import { buildGigLoomSession } from "../src/session/sessionWriter.ts";
import { getBundledDefaultTemplateAssetPath } from "../src/templates/bundledDefaultTemplate.ts";
import { exportShow, importFolder, readFileNames } from "../tools/show/show.ts";
import { wavFile } from "./audioFiles.ts";
import { compileLtcReader } from "./ltcReader.ts";
import { findMissingSamples, readShow } from "./readShow.ts";
import { createRequestDesk } from "./requestDesk.ts";
import { readAutomation } from "./setAutomation.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const desk = createRequestDesk();
registerSessionRequests(desk);

const template = getBundledDefaultTemplateAssetPath();
const folder = temporaryFolder(afterAll);
const projectPath = join(folder, "Tour");
const alsPath = join(projectPath, "Tour.als");
const otherShow = join(folder, "Festival/Festival.als");
let exported: ReturnType<typeof readShow>;

/** Silent stems of 16 s. */
function importStems(show: string, names: readonly string[]): SetlistSong[] {
	// A name carries its song's folder: "1 Opener/Drums" becomes Stems/Tour/1 Opener/Drums.wav. At
	// 8000 samples per second and two bytes per sample, 16 s take 256,000 bytes.
	for (const name of names) {
		const path = join(folder, "Stems", show, `${name}.wav`);
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(path, wavFile({ sampleRate: 8000, data: new Uint8Array(8000 * 2 * 16) }));
	}
	const songs = importFolder(join(folder, "Stems", show));
	songs.forEach(readFileNames);
	return songs;
}

/** A show of equal file names with a muted full mix, a waltz that brings its click, and an overlap. */
beforeAll(() => {
	const [opener, waltz, closer] = importStems("Tour", [
		...["1 Opener/Drums", "1 Opener/Bass", "1 Opener/Full Mix"],
		...["2 Waltz/Drums", "2 Waltz/Bass", "2 Waltz/Click"],
		...["3 Closer/Drums", "3 Closer/Keys"],
	]);
	if (!opener || !waltz || !closer) throw new Error("The import lost a song.");
	const section = { confidence: 1, source: "user" };
	Object.assign(opener, { bpm: 120, bpmSource: "user", key: "A Min", keySource: "user" });
	// At 120 BPM, 8 s are 16 beats. The song starts at beat 8, after a bar of count-in from beat
	// 4, so the verse is at 8–24 and the chorus at 24–40.
	opener.sections = [
		{ ...section, name: "Verse 1", startSeconds: 0, endSeconds: 8 },
		{ ...section, name: "Chorus", startSeconds: 8, endSeconds: 16 },
	];
	// Only the opener's bass is turned down; the waltz has a file of the same name that must keep
	// its level.
	for (const stem of opener.stems) {
		if (stem.fileName === "Bass.wav") Object.assign(stem, { volumeDb: -6, volumeDbSource: "manual" });
	}
	Object.assign(waltz, { bpm: 90, bpmSource: "user", timeSignature: "3/4", timeSignatureSource: "user" });
	// The waltz starts at beat 107 and its 16 s at 90 BPM are 24 beats, so it would end at 131.
	// Two bars of 3/4 are 6 beats, which puts the closer at 125.
	Object.assign(closer, { bpm: 90, bpmSource: "user", placementGapBars: -2 });
	const show = { parentFolder: folder, useAudioEngine: false };
	const amp = { id: "amp", name: "Amp", port: "", channel: 1, profileId: "quad_cortex" };
	const settings = { midiEnabled: true, midiDevices: [amp] };
	exportShow({ ...show, name: "Tour", songs: [opener, waltz, closer], settings });
	// Read before any test builds a session, because a build writes to the same path.
	exported = readShow(alsPath);

	const stems = ["Kick", "Snare", "Lead Vocals", "Keys"].map((name) => `1 Other/${name}`);
	exportShow({ ...show, name: "Festival", songs: importStems("Festival", stems) });
});

/**
 * Reads the set when it is called, so call it after the build whose result is wanted.
 */
function tracksOfSet() {
	const tracks = collectTopLevelTracks(readAlsXml(alsPath));
	return (name: string) => findTrackByName(tracks, name)?.xml ?? "";
}

test.each([
	["the shipped template", template],
	["another show's set", otherShow],
])("%s plays the show as the export planned it, and nothing else", async (_, defaultAlsPath) => {
	// Taken before the build, to be compared with the backup at the end. In the second round this
	// is the set that the first round built.
	const lastSet = readFileSync(alsPath);
	// JSON.parse gives an untyped value, so strings can stand where the request wants a boolean
	// and a number. The answer must report the threshold as the number 0.7, and the tempo must
	// still be that of the export.
	const typedByHand = JSON.parse('{ "writeTempoAutomation": "false", "minSectionConfidence": "0.7" }');
	const request = { projectPath, defaultAlsPath, writeLtcTimecode: true, ...typedByHand };
	expect(await desk.ask(requests.buildGigLoomSession, request)).toMatchObject({
		ok: true,
		finalAlsPath: alsPath,
		totalPlanned: 8,
		totalWritten: 8,
		minSectionConfidenceUsed: 0.7,
		automation: { volumeEnvelopesWritten: 5, keyAnnotatedLocators: 1 },
		skipped: [],
		warnings: [expect.stringContaining("“Full Mix.wav” is muted")],
	});
	// The session brings a timecode track of its own under another name. The export's is taken out
	// of the expectation, so the test fails if it is still in the set, while everything else not
	// named below must be as exported.
	const { "8 LTC TIMECODE": _timecode, ...rest } = exported;
	expect(readShow(alsPath)).toEqual({
		...rest,
		"SECTIONS +CC": ["8–24 01 Verse 1: 1", "24–40 01 Chorus: 1", "107–125 02 Song: 1", "125–149 03 Song: 1"],
		"LOOP MARKER": ["4–40 LM 01 Opener: 1", "104–125 LM 02 Waltz: 1", "125–149 LM 03 Closer: 1"],
		"LTC Timecode": ["4–40 LTC 01 Opener", "104–125 LTC 02 Waltz", "125–149 LTC 03 Closer"],
		locators: [
			"4 01 Opener (A minor)",
			"8 01 VERSE 1",
			"24 01 CHORUS",
			"40 STOP - Opener",
			"104 02 Waltz",
			"125 03 Closer",
			"149 STOP - Closer",
		],
	});
	const track = tracksOfSet();
	const drums = Array.from(findTagBlocks(track("Drums 1"), "FileRef"), ({ content }) =>
		readAttrValue(content, "RelativePath"),
	);
	// A sample may be referred to several times, hence the sets. The closer's drums must not be on
	// this lane: the closer begins at 125, when the waltz's material would still run to 131.
	expect(new Set(drums)).toEqual(
		new Set(["01_Opener", "02_Waltz"].map((song) => `Samples/Imported/Stems/${song}/Drums.wav`)),
	);
	expect(findMissingSamples(alsPath)).toEqual([]);
	// Closed but for the two stretches in which songs play, and open at the stem's level.
	const closed = 0.0003162277571;
	// The opener's −6 dB are a gain of 10^(−6/20) = 0.501187. The waltz and the closer follow each
	// other without a pause, so the lane stays open from 104 to 149. Two events at the same beat
	// make a jump instead of a ramp.
	expect(readAutomation(track("Bass 1"), "Volume")).toEqual([
		`-63072000:${closed}`,
		...[`4:${closed}`, "4:0.501187", "40:0.501187", `40:${closed}`],
		...[`104:${closed}`, "104:1", "149:1", `149:${closed}`],
	]);
	expect(readAutomation(track("Inst 1"), "Speaker")).toEqual(["-63072000:false", "125:false", "125:true"]);

	const backups = join(projectPath, "Backups");
	// Relies on backup names that sort by age, so that the last one is the set this build
	// replaced.
	const newest = readdirSync(backups).sort().at(-1) ?? "";
	expect(readFileSync(join(backups, newest)).equals(lastSet)).toBe(true);
});

test("a desk reads every song's timecode from one o'clock to the end of its clip", async () => {
	const request = { projectPath, defaultAlsPath: template, writeLtcTimecode: true };
	const answer = await desk.ask(requests.buildGigLoomSession, request);
	const songs = answer.ok ? answer.ltc.songs.filter((song) => "relativePath" in song) : [];
	// The clips include the count-in: 36 beats at 120 BPM are 18 s, then 21 and 24 beats at 90 BPM
	// are 14 s and 16 s. The waltz is shorter than its stems because its clip ends where the
	// closer begins.
	expect(songs.map(({ durationSeconds }) => durationSeconds)).toEqual([18, 14, 16]);
	const readLtc = compileLtcReader(folder);
	for (const { relativePath, durationSeconds } of songs) {
		const frames = readLtc(join(projectPath, relativePath), 25);
		expect(frames[0]?.timecode).toBe("01:00:00:00");
		// Divides the sample position by 48,000 per second. The opener's last readable frame must
		// therefore come after 17.9 s, which shows that the timecode does not break off early.
		expect((frames.at(-1)?.sample ?? 0) / 48000).toBeGreaterThan(durationSeconds - 0.1);
	}
});

test("the MIDI tracks and automation follow the options, also those that no request passes on", () => {
	const none = {
		...{ writeMidiClick: false, writeMidiClickOnAudioMissing: false, writeLoopMarkers: false },
		...{ writeTempoAutomation: false, writeVolumeAutomation: false, writeMeterAutomation: false },
		...{ writeKeyAnnotations: false, writeLtcTimecode: false },
	};
	// Calls the builder itself instead of the desk, since some of these options cannot be set
	// through a request.
	const result = buildGigLoomSession({
		...{ projectPath, defaultAlsPath: template, minSectionConfidence: 0.5, minKeyConfidence: 0.6, ...none },
		...{ writeAutoTuneClips: true, writeAbleSetClips: true, writeMidiDevices: true },
		loudnessGainsBySongId: null,
	});
	// The four device clips are the opener's two sections and one clip each for the two songs
	// without sections.
	expect(result).toMatchObject({ ok: true, midi: { clickClipsWritten: 0, midiDeviceClipsWritten: 4 } });
	const show = readShow(alsPath);
	const clips = ["4–40 01 Opener: 1", "104–125 02 Waltz: 1", "125–149 03 Closer: 1"];
	// Without tempo automation the set keeps the tempo of the template, so the template is read
	// for comparison. Only the opener has a key, so the other two clips on the KEY track bear just
	// the title.
	expect(show).toMatchObject({
		AbleSet: clips,
		BYPASS: clips,
		"RETUNE SPEED": clips,
		KEY: ["4–40 01 Opener (A minor): 1", ...clips.slice(1)],
		Amp: ["8–24 Verse 1", "24–40 Chorus", "107–125 SONG", "125–149 SONG"],
		tempo: readShow(template).tempo,
	});
	expect(Object.keys(show)).not.toEqual(expect.arrayContaining(["CLICK", "LOOP MARKER", "LTC Timecode"]));
	const track = tracksOfSet();
	expect(readAutomation(track("Bass 1"), "Volume")).toBeUndefined();
	// A full mix beside its instruments is silent in any case.
	expect(readAutomation(track("Inst 1"), "Speaker")).toHaveLength(3);
});

const setWithoutLanes = join(folder, "Own.als");
const damagedSet = join(folder, "Damaged.als");
const timeline = resolveWritePath(projectPath, "timeline-plan.json");

// Each row replaces a part of a request that would otherwise succeed, or the content of the
// timeline plan, and names the failure code that must come back. A path of blanks counts as
// missing.
test.each<[string, { projectPath?: string; defaultAlsPath?: string; plan?: string }, string]>([
	["paths are missing", { defaultAlsPath: " " }, "missing_input"],
	["there is no such set", { defaultAlsPath: join(folder, "none.als") }, "default_als_missing"],
	["there is no project", { projectPath: folder }, "plan_files_missing"],
	["the set has none of the lanes", { defaultAlsPath: setWithoutLanes }, "failed_mvp_audio_clip_write_count"],
	["the set is damaged", { defaultAlsPath: damagedSet }, "build_gigloom_session_threw"],
	["a plan is damaged", { plan: "{" }, "build_gigloom_session_threw"],
	[
		"a song has no length",
		{ plan: '{ "songs": [], "fixedDurationFallbackUsed": true }' },
		"failed_low_confidence_timeline",
	],
])("when %s, the old set stays byte for byte", async (_, { plan, ...paths }, failureCode) => {
	// Matches whole attribute values only, so the set stays readable and merely loses the lane
	// names by which clips find their tracks.
	const lanes = /(?<=Value=")(?:Click Audio|(?:Drums|Inst|Bass) \d)(?=")/g;
	writeFileSync(setWithoutLanes, packAlsXml(readAlsXml(template).replace(lanes, "My track")));
	// Cuts the packed file short, so it exists but cannot be unpacked.
	writeFileSync(damagedSet, readFileSync(template).subarray(0, 5000));
	const wholePlan = readFileSync(timeline);
	if (plan) writeFileSync(timeline, plan);
	// Later cases use the same project. The hook also runs when an expectation fails, so one
	// failure does not spoil the plan for the rest.
	onTestFinished(() => writeFileSync(timeline, wholePlan));
	// Besides the set's content this compares the names in the project and in its backups, so a
	// refused build may leave neither a temporary file nor a needless backup.
	const look = () => [
		sha256(readFileSync(alsPath)),
		...[projectPath, join(projectPath, "Backups")].map((path) => readdirSync(path)),
	];
	const before = look();

	const request = { projectPath, defaultAlsPath: template, ...paths };
	const answer = await desk.ask(requests.buildGigLoomSession, request);
	expect(answer).toMatchObject({
		ok: false,
		failureCode,
		blockers: expect.arrayContaining([expect.any(String)]),
	});
	expect(look()).toEqual(before);
});

test("a shell is a project with a plain copy of a set, which keeps the set that was there", async () => {
	const shell = { outputRoot: folder, projectName: "Shell", templatePath: template };
	const setPath = join(folder, "Shell/Shell.als");
	const made = { ok: true, status: "generated_with_template_copy", targetAlsPath: setPath, warning: null };
	expect(await desk.ask(requests.createAlsShell, shell)).toMatchObject(made);
	expect(readAlsXml(setPath)).toBe(readAlsXml(template));
	// The output root is now the project folder itself. The set must still land in Shell/Shell.als
	// and not one folder deeper, and the copy from the first call becomes the only backup.
	const again = { ...shell, outputRoot: join(folder, "Shell"), templatePath: otherShow };
	expect(await desk.ask(requests.createAlsShell, again)).toMatchObject(made);
	expect(readdirSync(join(folder, "Shell/Backups"))).toHaveLength(1);

	const missing = { ...shell, templatePath: join(folder, "none.als") };
	expect(await desk.ask(requests.createAlsShell, missing)).toMatchObject({
		...{ ok: false, status: "template_not_found", hasAls: false, warning: expect.any(String) },
	});
	const relative = { ...shell, outputRoot: "Shell" };
	expect(await desk.ask(requests.createAlsShell, relative)).toMatchObject({ status: "invalid_input" });
});

test("an inspection compares track names, not whatever stands in the set", async () => {
	const inspect = (projectAlsPath: string, requiredTrackNames: string[] | null = null) =>
		desk.ask(requests.inspectAlsForOpen, { projectAlsPath, requiredTrackNames });
	expect(await inspect(template)).toMatchObject({
		...{
			ok: true,
			status: "written_structure_present",
			missingTrackNames: [],
			hash: sha256(readFileSync(template)),
		},
	});
	// The Festival show has a stem called Kick but no track of that name, so Kick must be reported
	// as missing.
	expect(await inspect(otherShow, ["Kick", "Drums 1"])).toMatchObject({
		status: "written_structure_missing",
		missingTrackNames: ["Kick"],
		foundTrackNames: ["Drums 1"],
	});
	expect(await inspect("")).toMatchObject({ status: "missing_path" });
	// A folder cannot be read as a set; the error has to arrive as an answer, not as a rejected
	// request.
	expect(await inspect(folder)).toMatchObject({ status: "inspect_error", error: expect.any(String) });
});
