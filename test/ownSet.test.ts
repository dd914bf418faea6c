import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { tell, wordMessage } from "../src/core/messages.ts";
import { fitTrack } from "../src/live-set/fitTrack.ts";
import { createIdAllocator, type IdSource } from "../src/live-set/ids.ts";
import { downgradeAlsXmlToLive11 } from "../src/live-set/live11.ts";
import { packAlsXml, readAlsXml } from "../src/live-set/setFile.ts";
import {
	findTagBlock,
	findTagBlocks,
	readAttrInt,
	readAttrValue,
	writeAttrValue,
} from "../src/live-set/tagBlocks.ts";
import { applyEdits } from "../src/live-set/textEdits.ts";
import {
	collectTopLevelTracks,
	findTrackByName,
	parseTrackId,
	type TrackEntry,
	type TrackType,
} from "../src/live-set/tracks.ts";
import { requests, type SessionRequest } from "../src/main/bridge.ts";
import { registerSessionRequests } from "../src/main/requests/sessionRequests.ts";
import { getBundledDefaultTemplateAssetPath } from "../src/templates/bundledDefaultTemplate.ts";
import { buildAutomationEnvelopeXml, envelopeEdits } from "../src/writers/automationEnvelopes.ts";
import { rewriteClipXml } from "../src/writers/clips/audioClipFromDonor.ts";
import { midiClipEdits } from "../src/writers/clips/midiClipWriter.ts";
import { appendClips } from "../src/writers/clips/trackClips.ts";
import { injectDrumRacks } from "../src/writers/cues/drumRacks.ts";
import { readDonor } from "../src/writers/donors.ts";
import { exportShow, importFolder, readFileNames } from "../tools/show/show.ts";
import { audioClip } from "./audioClips.ts";
import { wavFile } from "./audioFiles.ts";
import { findMissingSamples, readShow } from "./readShow.ts";
import { createRequestDesk } from "./requestDesk.ts";
import { readAutomation } from "./setAutomation.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const desk = createRequestDesk();
registerSessionRequests(desk);

const template = readAlsXml(getBundledDefaultTemplateAssetPath());
const folder = temporaryFolder(afterAll);
/** Below the folder of the projects, so that what it names from there lies elsewhere for them. */
const ownSet = join(folder, "Rigs/Band/Our rig.als");

function file(path: string, content: string | Uint8Array): string {
	mkdirSync(dirname(join(folder, path)), { recursive: true });
	writeFileSync(join(folder, path), content);
	return join(folder, path);
}

/** A song of 16 s for each title, whose second part is a loop. */
function exportSongs(name: string, titles: readonly string[], ableSet = false): string {
	for (const title of titles) {
		for (const stem of ["Drums", "Bass"]) {
			// Of one length, but with a sound of its own in each show.
			const wav = wavFile({ sampleRate: 8000, data: new Uint8Array(8000 * 2 * 16).fill(name.length) });
			file(`Stems/${name}/${title}/${stem}.wav`, wav);
		}
	}
	const songs = importFolder(join(folder, "Stems", name));
	songs.forEach(readFileNames);
	const section = { confidence: 1, source: "user" };
	for (const song of songs) {
		Object.assign(song, { bpm: 120, bpmSource: "user", key: "A Min", keySource: "user" });
		song.sections = [
			{ ...section, name: "Verse", startSeconds: 0, endSeconds: 8 },
			{ ...section, name: "Chorus", startSeconds: 8, endSeconds: 16 },
		];
		song.sectionLoops = { "8.0": 2 };
	}
	exportShow({ parentFolder: folder, name, songs, settings: { ableSet }, useAudioEngine: false });
	return join(folder, name);
}

let tour = "";
beforeAll(() => {
	tour = exportSongs("Tour", ["1 Opener", "2 Closer"]);
});

const fill = (request: Partial<SessionRequest>) =>
	desk.ask(requests.buildGigLoomSession, { projectPath: tour, defaultAlsPath: ownSet, ...request });

const RISER = "Samples/Imported/Riser & Fall.wav";

function makeRiser(allocId: IdSource): string {
	const place = { name: "Riser", startBeat: 4, durationBeats: 8, durationSeconds: 4 };
	const sample = { path: "/gone/Riser.wav", relativePath: RISER, fileSize: 5, sampleRate: 8000 };
	return rewriteClipXml(readDonor("audio_clip_template.xml"), audioClip({ ...place, ...sample }), allocId);
}

/** The template with a user's own work: a sample, a rack, clips made by hand, automation on a lane, all frozen. */
function makeOwnSet(): string {
	const rack = `<DrumGroupDevice Id="0"><FileRef><RelativePathType Value="1" /><RelativePath Value="../Kicks/Kick.wav" />
<Path Value="/gone/Kick.wav" /></FileRef></DrumGroupDevice>`;
	const { xml } = injectDrumRacks(template, new Map([["LIFESINE", rack]]), "");
	const tracks = collectTopLevelTracks(xml);
	const allocId = createIdAllocator(xml);
	const track = (name: string) => {
		const found = findTrackByName(tracks, name, "AudioTrack");
		if (!found) throw new Error(`The template has no track ${name}.`);
		return found;
	};
	const drawnNote = { pitch: 36, time: 0, duration: 1 / 4, velocity: 100 };
	const clip = { name: "By hand", startBeat: 4, durationBeats: 8, notes: [drawnNote] };
	const lane = track("Drums 1");
	const envelopes = ["Pan", "Volume"].map((parameter) => {
		const pointeeId = readAttrInt(findTagBlock(lane.xml, parameter)?.content ?? "", "AutomationTarget", "Id");
		const events = [{ time: -63_072_000, value: 0.5 }];
		return buildAutomationEnvelopeXml({ pointeeId: pointeeId ?? 0, events, allocId });
	});
	const edited = applyEdits(xml, [
		...[appendClips(track("MASTER"), [makeRiser(allocId)]) ?? []].flat(),
		...envelopeEdits(lane.xml, envelopes, lane.start),
		...["CONTROLS/AbleSet", "AUTO TUNE/KEY", "CLICK"].flatMap((path) =>
			midiClipEdits(tracks, path, [clip], allocId),
		),
	]);
	return edited
		.replaceAll('<Freeze Value="false"', '<Freeze Value="true"')
		.replaceAll('<SavedPlayingSlot Value="-1"', '<SavedPlayingSlot Value="0"');
}

const SCALE = '<Root Value="0" /> <Name Value="0" />';
const NAMED_SCALE = '<RootNote Value="0" /> <Name Value="Major" />';

const withNamedScales = (xml: string) =>
	xml.replace(/<Root Value="0" \/>\s*<Name Value="0" \/>/g, () => NAMED_SCALE);

test.each([
	["12.1", (xml: string) => xml, SCALE],
	["12.0", withNamedScales, NAMED_SCALE],
	["11", (xml: string) => downgradeAlsXmlToLive11(xml).xml, NAMED_SCALE],
])("what the user made in a set of Live %s stays and plays beside the show", async (_, toVersion, scale) => {
	file("Rigs/Band/Ableton Project Info/Project.cfg", "");
	// The show has another sample of this name and length.
	file(`Tour/${RISER}`, "other");
	const samples = [file(`Rigs/Band/${RISER}`, "riser"), file("Rigs/Kicks/Kick.wav", "")];
	writeFileSync(ownSet, packAlsXml(toVersion(makeOwnSet())));
	const warning = wordMessage(tell("own_clips_gone", { tracks: "11 CLICK/CLICK" }), "en");
	expect(await fill({})).toMatchObject({ ok: true, warnings: [warning] });

	const alsPath = join(tour, "Tour.als");
	expect(readShow(alsPath)).toMatchObject({
		MASTER: ["4–12 Riser"],
		AbleSet: ["4–12 By hand: 1"],
		KEY: ["4–12 By hand: 1"],
		CLICK: [expect.stringContaining("Opener"), expect.stringContaining("Closer")],
		"Drums 1": [expect.stringContaining("Drums"), expect.stringContaining("Drums")],
	});
	const xml = readAlsXml(alsPath);
	const track = (name: string) => findTrackByName(collectTopLevelTracks(xml), name)?.xml ?? "";
	expect(readAutomation(track("Drums 1"), "Pan")).toEqual(["-63072000:0.5"]);
	expect(readAutomation(track("Drums 1"), "Volume")?.length).toBeGreaterThan(1);
	const played = ["MASTER", "LIFESINE"].map((name) => readAttrValue(track(name), "Path"));
	expect(played).toEqual(samples.map((path) => path.replace("&", "&amp;")));
	expect(findMissingSamples(alsPath)).toEqual([]);
	const states = ["Drums 1", "CLICK", "MASTER"].map((name) =>
		["Freeze", "SavedPlayingSlot"].map((element) => readAttrValue(track(name), element)),
	);
	expect(states).toEqual([
		["false", "-1"],
		["false", "-1"],
		["true", "0"],
	]);
	const scales = Array.from(findTagBlocks(xml, "ScaleInformation"), ({ content }) => content);
	expect(new Set(scales.map((content) => content.replace(/\s+/g, " ")))).toEqual(
		new Set([`<ScaleInformation> ${scale} </ScaleInformation>`]),
	);
});

test("a group of the user's stays as it is above one of the same name, and audio on the lanes is named", async () => {
	const tracks = collectTopLevelTracks(template);
	const allocId = createIdAllocator(template);
	const copy = (name: string, type: TrackType) =>
		fitTrack(findTrackByName(tracks, name, type)?.xml ?? "", tracks, allocId);
	const withRiser = (track: Pick<TrackEntry, "xml" | "start">) => [
		appendClips(track, [makeRiser(allocId)]) ?? expect.fail("The track has no arrangement."),
	];
	const group = copy("DRUMS", "GroupTrack");
	const lanes = ["Drums 1", "Drums 2"].map((name) => copy(name, "AudioTrack"));
	const members = [
		...lanes.map((xml) => applyEdits(xml, withRiser({ xml, start: 0 }))),
		copy("CLICK", "MidiTrack"),
	].map((xml) => writeAttrValue(xml, "TrackGroupId", parseTrackId(group, "GroupTrack") ?? 0));
	const text = [writeAttrValue(group, "TrackGroupId", -1), ...members].join("");
	const start = tracks[0]?.start ?? 0;
	const lane = findTrackByName(tracks, "Bass 2") ?? expect.fail("The template has no such lane.");
	const edited = applyEdits(template, [{ start, end: start, text }, ...withRiser(lane)]);
	writeFileSync(ownSet, packAlsXml(edited));

	const warning = wordMessage(tell("own_clips_gone", { tracks: "BASS/Bass 2" }), "en");
	expect(await fill({})).toMatchObject({ totalWritten: 4, warnings: [warning] });
	const filled = collectTopLevelTracks(readAlsXml(join(tour, "Tour.als")));
	const firstClips = (name: string, clip: string) =>
		filled
			.filter((track) => track.name === name)
			.flatMap(({ xml }) => readAttrValue(findTagBlock(xml, clip)?.content ?? "", "Name") ?? "none");
	expect(firstClips("Drums 1", "AudioClip")).toEqual(["Riser", "Drums"]);
	expect(firstClips("CLICK", "MidiClip")).toEqual(["none", "CLICK — Opener", "none"]);
});

test("every track that should have got something and is not there is named once", async () => {
	const missing = ["Drums 1", "8 LTC TIMECODE", "LOOP MARKER", "Guide +GUIDE"];
	const renamed = missing.reduce(
		(xml, name) => xml.replaceAll(`Value="${name}"`, 'Value="My track"'),
		template,
	);
	writeFileSync(ownSet, packAlsXml(renamed));
	const warnings = [
		tell("lane_missing", { group: "DRUMS", lane: "Drums 1" }),
		tell("track_missing", { track: "LOOP MARKER" }),
		tell("lane_missing", { group: "8 LTC TIMECODE", lane: "8 LTC TIMECODE" }),
		tell("track_missing", { track: "Guide +GUIDE" }),
	];
	expect(await fill({ writeLtcTimecode: true })).toMatchObject({
		ok: true,
		warnings: warnings.map((warning) => wordMessage(warning, "en")),
	});
});

test("a set that is filled again holds nothing of the show before, also when the new one has no click", async () => {
	writeFileSync(ownSet, packAlsXml(template));
	await fill({ writeLtcTimecode: true });
	const festival = exportSongs("Festival", ["1 Other"]);
	const request = { projectPath: festival, defaultAlsPath: join(tour, "Tour.als") };
	const answer = await fill({ ...request, writeMidiClickOnAudioMissing: false });
	expect(answer).toMatchObject({ warnings: [] });
	const show = readShow(join(festival, "Festival.als"));
	expect(show).not.toHaveProperty("CLICK");
	expect(show).not.toHaveProperty("LTC Timecode");
	expect(JSON.stringify(show)).not.toMatch(/Opener|Closer/);
});

test("tracks on which another show plays along are named, and stay as they are", async () => {
	writeFileSync(ownSet, packAlsXml(template));
	await fill({ writeLtcTimecode: true });
	const lastYear = readAlsXml(join(tour, "Tour.als"));
	const renamed = ["DRUMS", "LTC Timecode", "Guide +GUIDE"].reduce(
		(xml, name) => xml.replaceAll(`Value="${name}"`, `Value="Our ${name}"`),
		lastYear,
	);
	const defaultAlsPath = file("Tour/Last year.als", packAlsXml(renamed));
	const projectPath = exportSongs("Reunion", ["1 Opener", "2 Finale"]);
	const tracks = "12 CUE/Our Guide +GUIDE, Our DRUMS/Drums 1, Our LTC Timecode";
	const warning = wordMessage(tell("other_show_plays", { tracks }), "en");
	const answer = await fill({ projectPath, defaultAlsPath });
	expect(answer).toMatchObject({ warnings: expect.arrayContaining([warning]) });
	const alsPath = join(projectPath, "Reunion.als");
	expect(readShow(alsPath)).toMatchObject({
		"Drums 1": [expect.stringContaining("Drums"), expect.stringContaining("Drums")],
	});
	const xml = collectTopLevelTracks(readAlsXml(alsPath));
	const played = ["Drums 1", "Bass 1"].map((name) =>
		readAttrValue(findTrackByName(xml, name)?.xml ?? "", "Path"),
	);
	const stem = (project: string, name: string) => join(project, "Samples/Imported/Stems/01_Opener", name);
	expect(played).toEqual([stem(tour, "Drums.wav"), stem(projectPath, "Bass.wav")]);
});

test("for AbleSet, a set has the locators of an export, and sections without numbers", async () => {
	writeFileSync(ownSet, packAlsXml(template));
	const projectPath = exportSongs("Night", ['1 Say "Hi"', "2 Closer"], true);
	const alsPath = join(projectPath, "Night.als");
	const { locators } = readShow(alsPath);
	expect(await fill({ projectPath })).toMatchObject({ automation: { keyAnnotatedLocators: 2 } });
	const filled = readShow(alsPath);
	expect(filled.locators).toEqual(locators);
	expect(filled).toMatchObject({
		"SECTIONS +CC": expect.arrayContaining([expect.stringMatching(/ Verse: 1$/)]),
	});
});

test("a project that got a new name since its export fills its own set", async () => {
	const projectPath = join(folder, "Festival 2");
	renameSync(exportSongs("Festival 1", ["1 Other"]), projectPath);
	const defaultAlsPath = join(projectPath, "Festival 1.als");
	expect(await fill({ projectPath, defaultAlsPath })).toMatchObject({
		ok: true,
		totalWritten: 2,
		warnings: [],
	});
	expect(findMissingSamples(join(projectPath, "Festival 2.als"))).toEqual([]);
});
