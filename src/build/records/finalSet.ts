import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { logger } from "../../core/logger.ts";
import { buildProofDir, resolveWritePath } from "../../core/project/projectLayout.ts";
import { writeJson } from "../../import/projectFs.ts";
import { createOpenSets, type OpenSets } from "../../live-set/openSets.ts";
import { inspectFinalAlsIntegrity } from "../../live-set/setIntegrity.ts";
import { readProjectRecord } from "../../services/projectFiles.ts";
import { copySafely } from "../../services/safeFiles.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { readBuildChoices } from "../set/buildModes.ts";
import type { FinishedBuild } from "./buildFiles.ts";
import { writeBoth } from "./projectRecords.ts";
import { type FileIdentity, getFileIdentity, scanForbiddenDevicesInAls } from "./setScans.ts";

const PROOF_REPORTS = [
	"acceptance-matrix.json",
	"stage-h-orchestrator-report.json",
	"build-report-index.json",
	"structure-clean-report.json",
	"final-als-integrity.json",
	"manual-verify-gates.json",
];

/** What became of the set's file, with a copy of it for support. */
export function recordFinalSet({ projectPath, project, targetAlsPath, buildStatus }: FinishedBuild): void {
	// Newly opened: what counts is the file, not the text that was meant for it.
	const sets = createOpenSets();
	const finalAlsIntegrity = inspectFinalAlsIntegrity({
		finalAlsPath: targetAlsPath,
		defaultAlsPath: getBundledDefaultTemplateAssetPath(),
		profile: readBuildChoices(project.buildSettings).playbackProfileId,
		sets,
	});
	writeBoth(projectPath, "final-als-integrity.json", finalAlsIntegrity);
	const reportFile = "als-write-report.json";
	writeBoth(projectPath, reportFile, { ...readProjectRecord(projectPath, reportFile), finalAlsIntegrity });
	if (buildStatus !== "generated_with_real_als" || !targetAlsPath) return;
	writeProof(projectPath, getFileIdentity(targetAlsPath), sets);
}

/** Keeps the set as the export made it, with its reports: support can tell later what was changed in Live. */
function writeProof(
	projectPath: string,
	{ finalAlsPath, finalAlsSha256 }: FileIdentity,
	sets: OpenSets,
): void {
	const folder = buildProofDir(projectPath);
	const copy = join(folder, "final.als");
	try {
		mkdirSync(folder, { recursive: true });
		copySafely(finalAlsPath, copy);
		const scan = scanForbiddenDevicesInAls(finalAlsPath, sets);
		const copiedProofAlsSha256 = getFileIdentity(copy).finalAlsSha256;
		writeJson(join(folder, "final-structure-scan.txt"), scan);
		writeJson(join(folder, "artifact-consistency-report.json"), {
			finalAlsPath,
			copiedProofAlsPath: copy,
			finalAlsSha256,
			copiedProofAlsSha256,
			hashesMatch: copiedProofAlsSha256 === finalAlsSha256,
			forbiddenDeviceTagCounts: scan.finalAlsForbiddenDeviceTagCounts,
			forbiddenDeviceCount: scan.finalAlsForbiddenDeviceCount,
			tracksWithForbiddenDevices: scan.finalAlsTracksWithForbiddenDevices,
			blockers: scan.finalAlsForbiddenDeviceCount > 0 ? ["failed_forbidden_device_present"] : [],
		});
		for (const name of PROOF_REPORTS) copySafely(resolveWritePath(projectPath, name), join(folder, name));
	} catch (error) {
		logger.warn(`The proof of the build could not be written to ${folder}.`, errorMessage(error));
	}
}
