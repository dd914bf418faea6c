import { readFileSync } from "node:fs";
import { isAbsolute, resolve } from "node:path";
import {
	copyTemplateAlsIntoProject,
	putSetInPlace,
	writeAbletonProjectSkeleton,
} from "../../build/project/abletonProjectWriter.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import { isRecord } from "../../core/isRecord.ts";
import { wordMessage } from "../../core/messages.ts";
import { unpackAlsXml } from "../../live-set/setFile.ts";
import { GOLD_REQUIRED_TRACKS } from "../../live-set/setIntegrity.ts";
import { collectTopLevelTracks, plainName } from "../../live-set/tracks.ts";
import { sha256 } from "../../services/digest.ts";
import { getLanguage } from "../../services/language.ts";
import type { SessionBuildReport, SessionFailure, SessionOptions } from "../../session/sessionRecords.ts";
import { buildGigLoomSession } from "../../session/sessionWriter.ts";
import {
	requests,
	type SessionRequest,
	type SetInspectionResult,
	type SetShellRequest,
	type SetShellResult,
} from "../bridge.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { finishBeforeQuit } from "../unfinishedWork.ts";
import { buildAlone, buildInProject, isProjectFolder } from "./projectFolders.ts";

export function registerSessionRequests(desktop: Pick<Desktop, "answer">): void {
	desktop.answer(requests.buildGigLoomSession, (request) => finishBeforeQuit(buildSession(request)));
	desktop.answer(requests.createAlsShell, (request) => finishBeforeQuit(createAlsShell(request)));
	desktop.answer(requests.inspectAlsForOpen, inspectAlsForOpen);
}

async function buildSession(request: SessionRequest): Promise<SessionBuildReport | SessionFailure> {
	const projectPath = request.projectPath?.trim();
	const defaultAlsPath = request.defaultAlsPath?.trim();
	if (!projectPath || !defaultAlsPath) {
		const blocker = "projectPath and defaultAlsPath are both required.";
		return { ok: false, failureCode: "missing_input", blockers: [blocker] };
	}
	const options = chooseOptions(request, resolve(projectPath), resolve(defaultAlsPath));
	const build = () => buildGigLoomSession(options);
	try {
		// Where there is no project, the writer says what is missing.
		return await (isProjectFolder(options.projectPath)
			? buildInProject(options.projectPath, build)
			: build());
	} catch (error) {
		const blocker = errorMessage(error) || "unknown error";
		return { ok: false, failureCode: "build_gigloom_session_threw", blockers: [blocker] };
	}
}

/** Only a plain true or false changes a switch: callers type these by hand. */
function chooseOptions(request: SessionRequest, projectPath: string, defaultAlsPath: string): SessionOptions {
	return {
		projectPath,
		defaultAlsPath,
		minSectionConfidence: readNumber(request.minSectionConfidence) ?? 0.5,
		minKeyConfidence: readNumber(request.minKeyConfidence) ?? 0.6,
		writeMidiClick: request.writeMidiClick === true,
		writeMidiClickOnAudioMissing: request.writeMidiClickOnAudioMissing !== false,
		writeLoopMarkers: true,
		writeAutoTuneClips: false,
		writeAbleSetClips: false,
		writeMidiDevices: false,
		writeTempoAutomation: request.writeTempoAutomation !== false,
		writeVolumeAutomation: request.writeVolumeAutomation !== false,
		writeMeterAutomation: request.writeMeterAutomation !== false,
		writeKeyAnnotations: request.writeKeyAnnotations !== false,
		writeLtcTimecode: request.writeLtcTimecode === true,
		loudnessGainsBySongId: readGains(request.loudnessGainsBySongId),
	};
}

function readNumber(value: unknown): number | undefined {
	const number = value === undefined ? Number.NaN : Number(value);
	return Number.isFinite(number) ? number : undefined;
}

function readGains(gains: unknown): SessionOptions["loudnessGainsBySongId"] {
	if (!isRecord(gains)) return null;
	return Object.fromEntries(Object.entries(gains).filter(isGain));
}

function isGain(entry: [string, unknown]): entry is [string, number] {
	return Number.isFinite(entry[1]);
}

/** Makes a project folder whose set is a plain copy of a template. */
async function createAlsShell(request: SetShellRequest): Promise<SetShellResult> {
	const [outputRoot = "", projectName = "", templatePath = ""] = [
		request.outputRoot,
		request.projectName,
		request.templatePath,
	].map((text) => text?.trim());
	if (!isAbsolute(outputRoot) || !projectName || !templatePath) {
		return { ok: false, status: "invalid_input", message: "outputRoot/projectName/templatePath fehlt." };
	}
	try {
		return await buildAlone(() => {
			const projectPath = writeAbletonProjectSkeleton(outputRoot, projectName);
			const copy = copyTemplateAlsIntoProject(projectPath, projectName, templatePath);
			const { workingAlsPath, targetAlsPath, hasAls, status, mode, warning } = copy;
			if (workingAlsPath && targetAlsPath) {
				putSetInPlace(projectPath, workingAlsPath, targetAlsPath, { songs: [] });
			}
			return {
				ok: hasAls,
				status,
				projectPath,
				targetAlsPath,
				hasAls,
				mode,
				warning: warning && wordMessage(warning, getLanguage()),
			};
		});
	} catch (error) {
		return { ok: false, status: "error", message: errorMessage(error) || "unknown error" };
	}
}

/** Whether a set has the tracks that shows are written on. */
function inspectAlsForOpen({
	projectAlsPath: path,
	requiredTrackNames,
}: {
	projectAlsPath: string;
	requiredTrackNames?: string[] | null;
}): SetInspectionResult {
	if (!path) return { ok: false, status: "missing_path", containsRequiredTracks: false };
	const required = requiredTrackNames?.length ? requiredTrackNames : GOLD_REQUIRED_TRACKS;
	try {
		const file = readFileSync(path);
		const tracks = collectTopLevelTracks(unpackAlsXml(file));
		const names = new Set(tracks.map(plainName));
		const missingTrackNames = required.filter((name) => !names.has(name));
		const containsRequiredTracks = missingTrackNames.length === 0;
		return {
			ok: true,
			status: containsRequiredTracks ? "written_structure_present" : "written_structure_missing",
			path,
			hash: sha256(file),
			containsRequiredTracks,
			missingTrackNames,
			foundTrackNames: required.filter((name) => names.has(name)),
		};
	} catch (error) {
		return {
			ok: false,
			status: "inspect_error",
			path,
			error: errorMessage(error),
			containsRequiredTracks: false,
		};
	}
}
