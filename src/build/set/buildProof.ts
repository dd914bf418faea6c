import { constants, copyFileSync, existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { logger } from "../../core/logger.ts";
import { buildProofDir, resolveWritePath } from "../../core/projectLayout.ts";
import { writeJson } from "../../import/projectFs.ts";
import { type FileIdentity, getFileIdentity, scanForbiddenDevicesInAls } from "./setScans.ts";

const REPORTS = [
	"structure-clean-report.json",
	"stage-h-orchestrator-report.json",
	"manual-verify-gates.json",
	"acceptance-matrix.json",
	"build-report-index.json",
];

/** Keeps the set as the build made it, with its reports: support can tell later what was changed in Live. */
export function writeProof(projectPath: string, { finalAlsPath, finalAlsSha256 }: FileIdentity): void {
	const folder = buildProofDir(projectPath);
	const copy = join(folder, "final.als");
	try {
		mkdirSync(folder, { recursive: true });
		copyFileSync(finalAlsPath, copy, constants.COPYFILE_FICLONE);
		const scan = scanForbiddenDevicesInAls(copy);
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
		const reports = REPORTS.filter((name) => existsSync(resolveWritePath(projectPath, name)));
		for (const name of reports) copyFileSync(resolveWritePath(projectPath, name), join(folder, name));
	} catch (error) {
		logger.warn(`The proof of the build could not be written to ${folder}.`, errorMessage(error));
	}
}
