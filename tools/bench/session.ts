/*
 * Times the building of a session for 40 songs into a default set that is already full of another
 * show's clips. The project's records and the used set are written to a temporary folder first,
 * since the build gets only their paths. The same set is then read and packed without any
 * building, and the ratio of the two is printed. That way the goal depends less on the machine.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { filesOfAnalysis } from "../../src/build/records/analysisFiles.ts";
import { resolveWritePath } from "../../src/core/project/projectLayout.ts";
import { writeJson } from "../../src/import/projectFs.ts";
import { packAlsXml, readAlsXml } from "../../src/live-set/setFile.ts";
import { createSavedProject, createSnapshot } from "../../src/planning/setlist/savedProject.ts";
import { createSetlistSong } from "../../src/planning/setlist/setlistSong.ts";
import { buildGigLoomSession } from "../../src/session/sessionWriter.ts";
import { getBundledDefaultTemplateAssetPath } from "../../src/templates/bundledDefaultTemplate.ts";
import { audioClip, withAudioClips } from "../../test/audioClips.ts";
import { bestMilliseconds } from "../bestTime.ts";
import { makeShow } from "../bigShow.ts";

const SONGS = 40;
const SET_BYTES = 45e6;
/**
 * Fifteen names, from "Drums 1" to "BV 5"; withAudioClips finds the lanes of the template by them.
 */
const LANES = ["Drums", "Inst", "BV"].flatMap((name) => [1, 2, 3, 4, 5].map((lane) => `${name} ${lane}`));

/** Files what an export leaves of its show. */
function fileShow(projectPath: string): void {
	const show = makeShow(projectPath, SONGS);
	// The songs keep the ids of the plan, so the saved project and the records of the analysis
	// speak of the same songs.
	const songs = show.timelinePlan.songs.map(({ songId: id, title: name }) => createSetlistSong({ id, name }));
	for (const [fileName, record] of Object.entries({
		"project.gigloom.json": createSnapshot(createSavedProject({ songs })),
		...filesOfAnalysis(show),
	})) {
		writeJson(resolveWritePath(projectPath, fileName), record);
	}
}

/** The template with clips of another show on its lanes. */
function makeUsedSet(): string {
	const template = readAlsXml(getBundledDefaultTemplateAssetPath());
	const clip = audioClip({ name: "Another show", path: "/Shows/Another show/Stem.wav" });
	// Inserts a single clip to learn how much text it adds. If the template had 5 MB and a clip
	// added 1,000 characters, each of the 15 lanes would get 40e6 / 1000 / 15, about 2,667 clips.
	const clipBytes = withAudioClips(template, "Drums 1", [clip]).length - template.length;
	const clipsEach = Math.round((SET_BYTES - template.length) / clipBytes / LANES.length);
	// Starts at beats 0, 400, 800 and so on, so no two clips of a lane begin at the same place.
	const clips = Array.from({ length: clipsEach }, (_, index) => ({ ...clip, startBeat: index * 400 }));
	// Each lane is filled in the text that the lane before it returned, so the clips add up.
	return LANES.reduce((xml, lane) => withAudioClips(xml, lane, clips), template);
}

const folder = mkdtempSync(join(tmpdir(), "gigloom-bench-"));
try {
	const projectPath = join(folder, "Show");
	const defaultAlsPath = join(folder, "Used.als");
	fileShow(projectPath);
	writeFileSync(defaultAlsPath, packAlsXml(makeUsedSet()));
	const options = {
		projectPath,
		defaultAlsPath,
		minSectionConfidence: 0.5,
		minKeyConfidence: 0.6,
		writeMidiClick: false,
		writeMidiClickOnAudioMissing: true,
		writeLoopMarkers: true,
		writeAutoTuneClips: false,
		writeAbleSetClips: false,
		writeMidiDevices: false,
		writeTempoAutomation: true,
		writeVolumeAutomation: true,
		writeMeterAutomation: true,
		writeKeyAnnotations: true,
		writeLtcTimecode: false,
		loudnessGainsBySongId: null,
	};
	const session = await bestMilliseconds(() => {
		const result = buildGigLoomSession(options);
		// The build returns its failure instead of a session; without the throw, a refused build
		// would count as a quick one.
		if (!result.ok) throw new Error(result.failureCode);
	});
	// The yardstick: the same file, unpacked and packed again with nothing done in between.
	const readAndPack = await bestMilliseconds(() => packAlsXml(readAlsXml(defaultAlsPath)));
	const size = (readAlsXml(defaultAlsPath).length / 1e6).toFixed(0);
	const ratio = (session / readAndPack).toFixed(1);
	console.log(`${SONGS} songs of 16 stems into a set of ${size} MB: ${session.toFixed(0)} ms`);
	console.log(`  ${ratio} times reading and packing that set  goal: 2`);
} finally {
	rmSync(folder, { recursive: true });
}
