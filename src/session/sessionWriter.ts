import { existsSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { putSetInPlace } from "../build/project/abletonProjectWriter.ts";
import { workingSetPath } from "../build/project/exportedFiles.ts";
import { keepSamplesInReach } from "../build/project/samplesOfSet.ts";
import { writeBoth } from "../build/records/projectRecords.ts";
import { explainFailure } from "../build/set/buildFailure.ts";
import { completeSet } from "../build/set/lastSteps.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import { createIdAllocator } from "../live-set/ids.ts";
import { keepInMemory, setText } from "../live-set/openSets.ts";
import { packAlsXml, readAlsXml } from "../live-set/setFile.ts";
import { sha256File } from "../services/digest.ts";
import { existsInGigLoom } from "../services/projectFiles.ts";
import { writeFileSafely } from "../services/safeFiles.ts";
import { PLAN_FILES, readExportedProject } from "./exportedProject.ts";
import { fillSet, placeStems } from "./filledSet.ts";
import type { SessionBuildReport, SessionFailure, SessionOptions } from "./sessionRecords.ts";
import { describeSession, explainMissingStems, wordMessages } from "./sessionReport.ts";

/**
 * Puts the show of an exported project into any set that has the lanes. It takes the place of the project's set,
 * which goes to "Backups". Throws when a file is damaged or cannot be written; the old set is then as it was.
 */
export function buildGigLoomSession(options: SessionOptions): SessionBuildReport | SessionFailure {
	const missingFiles = findMissingFiles(options);
	if (missingFiles) return missingFiles;
	const { projectPath, defaultAlsPath, minSectionConfidence } = options;
	const exported = readExportedProject(projectPath, minSectionConfidence);
	const { project, show } = exported;
	const { songs, fixedDurationFallbackUsed } = show.timelinePlan;
	const explain = (failureCode: string) => explainFailure(failureCode, songs);
	if (fixedDurationFallbackUsed) {
		const failureCode = "failed_low_confidence_timeline";
		return refuse(failureCode, wordMessages([explain(failureCode)]));
	}

	const set = setText(readAlsXml(defaultAlsPath));
	const allocId = createIdAllocator(set.xml);
	const stems = placeStems(set, exported, allocId);
	if (stems.planned.length > 0 && stems.clipFileRefs.length === 0) {
		const failureCode = "failed_mvp_audio_clip_write_count";
		return refuse(failureCode, wordMessages([explain(failureCode), ...explainMissingStems(exported, stems)]));
	}
	const filled = fillSet(set, exported, stems, options, allocId);

	const workingAlsPath = workingSetPath(projectPath);
	const sets = keepInMemory(filled.xml);
	const request = {
		projectPath,
		workingAlsPath,
		project: chooseClick(project, options),
		show,
		withMidiDevices: options.writeMidiDevices,
		onProgress() {},
	};
	const lastSteps = completeSet(request, sets);
	const finalAlsPath = join(projectPath, `${basename(projectPath)}.als`);
	// The last set of a project that was renamed leaves its place, and can be the one to fill.
	const filledSetDigest = sha256File(defaultAlsPath);
	try {
		const xml = keepSamplesInReach(sets.read(workingAlsPath).xml, defaultAlsPath, projectPath);
		writeFileSafely(workingAlsPath, packAlsXml(xml));
		putSetInPlace(projectPath, workingAlsPath, finalAlsPath, show.timelinePlan);
	} finally {
		rmSync(workingAlsPath, { force: true });
	}
	const finalAlsSha256 = sha256File(finalAlsPath);
	const defaultAlsSha256 = defaultAlsPath === finalAlsPath ? finalAlsSha256 : filledSetDigest;
	const files = { finalAlsPath, finalAlsSha256, defaultAlsPath, defaultAlsSha256 };
	const report = describeSession({ files, exported, stems, filled, lastSteps, minSectionConfidence });
	writeBoth(projectPath, "build-report.json", report);
	return report;
}

function findMissingFiles({ projectPath, defaultAlsPath }: SessionOptions): SessionFailure | null {
	if (!existsSync(defaultAlsPath)) return refuse("default_als_missing", ["defaultAlsPath does not exist"]);
	if (!projectPath) return refuse("project_path_missing", ["projectPath not provided"]);
	const missing = PLAN_FILES.filter((file) => !existsInGigLoom(projectPath, file));
	return missing.length > 0 ? refuse("plan_files_missing", missing) : null;
}

function refuse(failureCode: string, blockers: string[]): SessionFailure {
	return { ok: false, failureCode, blockers };
}

/** Songs are counted in and announced also without a click. */
function chooseClick(
	project: ProjectModel,
	{ writeMidiClick, writeMidiClickOnAudioMissing }: SessionOptions,
): ProjectModel {
	if (writeMidiClick || writeMidiClickOnAudioMissing) return project;
	const songs = project.setlist.songs.map((song) => {
		return song.click ? { ...song, click: { ...song.click, enabled: false } } : song;
	});
	return { ...project, setlist: { ...project.setlist, songs } };
}
