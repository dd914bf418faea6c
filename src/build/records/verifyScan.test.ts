import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { resolveLegacyPath, resolveWritePath } from "../../core/project/projectLayout.ts";
import { writeJson } from "../../import/projectFs.ts";
import { copyM4LCorePackage } from "../project/m4lPackageWriter.ts";
import { generateAcceptanceReport } from "./acceptanceReport.ts";
import { generateDiagnosticBundle } from "./diagnosticBundle.ts";
import { runAndWriteProjectVerifyScan, runLocalVerifyScan } from "./verifyScan.ts";

let projectPath = "";
beforeEach(() => {
	projectPath = temporaryFolder(onTestFinished);
});

const write = (name: string, content: object) => writeJson(resolveWritePath(projectPath, name), content);

/** What an export leaves behind, as far as the reports look at it. */
function writeExport(manifest: object = {}): void {
	const stem = join(projectPath, "Drums.wav");
	const targetAlsPath = join(projectPath, "Tour.ALS");
	writeFileSync(stem, "");
	writeFileSync(targetAlsPath, "");
	write("project.gigloom.json", { project: { id: "tour", name: "Tour" } });
	write("build-plan.json", { id: "build1" });
	write("build-manifest.json", {
		buildId: "build1",
		projectName: "Tour",
		buildMode: "experimental_als_write",
		buildStatus: "generated_with_real_als",
		targetAlsPath,
		copiedAssets: [{ targetPath: stem }, { targetPath: "Drums.wav" }],
		...manifest,
	});
	for (const name of ["stem-manifest.json", "sync-state.json", "validation-report.json"]) write(name, {});
	write("verify-report.json", { status: "pending" });
	write("template-health-report.json", { status: "ok" });
	write("m4l-package-report.json", copyM4LCorePackage(projectPath));
}

test("after an export only the device is left to be made, and Live to be asked", () => {
	writeExport();
	expect(generateAcceptanceReport(projectPath)).toMatchObject({
		status: "warning",
		alsStatus: "not_verified",
		m4lPackageStatus: "copied",
		warnings: [{ message: ".amxd Packaging manuell erforderlich." }],
		infos: [{ message: "Lokaler Verify noch pending." }, { message: "Remote Verify ist pending." }],
		issueSummary: { blockers: 0, warnings: 1, infos: 2, total: 3 },
		manualRequiredSteps: [
			"package_amxd",
			"load_m4l_device",
			"start_udp_bridge",
			"send_hello_from_max",
			"run_remote_verify_later",
		],
	});

	const scan = runAndWriteProjectVerifyScan({ projectPath });
	expect(scan).toMatchObject({
		projectId: "tour",
		buildId: "build1",
		status: "warning",
		warnings: ["M4L .amxd Packaging ist manuell erforderlich."],
		missingItems: [],
		canContinueToMaintenance: true,
		writeResult: { ok: true },
		acceptanceReport: { localVerifyStatus: "warning" },
		acceptanceReportStatus: "fresh",
	});
	expect(scan.localChecks).toHaveLength(19);
	const filed = JSON.parse(readFileSync(resolveWritePath(projectPath, "verify-report.json"), "utf8"));
	expect(scan).toMatchObject(filed);

	const { copiedFiles, missingFiles, diagnosticsPath } = generateDiagnosticBundle(projectPath);
	expect(copiedFiles).toContain("acceptance-report.json");
	const summary = readFileSync(join(diagnosticsPath, "diagnostic-summary.txt"), "utf8").split("\n");
	expect(summary.slice(2, 4)).toEqual([`copied=${copiedFiles.length}`, `missing=${missingFiles.length}`]);
});

test.each<[string, object, string[], string[]]>([
	[
		"the stems of another disk",
		{ copiedAssets: [{ targetPath: "Gone.wav" }, { targetPath: null }] },
		["2 kopierte Stem-Dateien fehlen."],
		["Gone.wav"],
	],
	["a plan of another build", { buildId: "build2" }, ["BuildId-Konsistenzfehler."], []],
	["no set", { targetAlsPath: "/gone.als" }, [".als fehlt trotz erwartetem BuildStatus."], []],
])("the scan finds %s", (_, manifest, blockers, missingItems) => {
	writeExport(manifest);
	expect(runLocalVerifyScan({ projectPath })).toMatchObject({ status: "blocker", blockers, missingItems });
});

test("damaged reports count as missing, old projects keep theirs side by side, and issues are passed on", () => {
	writeExport();
	writeFileSync(resolveWritePath(projectPath, "build-manifest.json"), "{");
	rmSync(resolveWritePath(projectPath, "template-health-report.json"));
	writeJson(resolveLegacyPath(projectPath, "template-health-report.json"), { placeholderDetected: true });
	const issue = { severity: "blocker", code: "stem_missing", title: "Drums" };
	write("issue-report.json", { issues: [issue, { title: "No severity" }] });
	expect(generateAcceptanceReport(projectPath)).toMatchObject({
		status: "blocker",
		alsStatus: "placeholder_blocked",
		blockers: [{ message: "ALS Status: placeholder_blocked" }, issue],
	});
	writeFileSync(resolveWritePath(projectPath, "issue-report.json"), "{");
	expect(generateAcceptanceReport(projectPath).blockers).toHaveLength(1);
});

test("without a project there are findings, but no files", () => {
	const scan = runAndWriteProjectVerifyScan({});
	expect(scan.blockers).toEqual(expect.arrayContaining(["Projektordner fehlt.", "GigLoom-Ordner fehlt."]));
	expect(scan).toMatchObject({ writeResult: { ok: false, path: null }, acceptanceReportStatus: "missing" });
	expect(existsSync(resolveWritePath("", "verify-report.json"))).toBe(false);
	expect(() => generateAcceptanceReport("")).toThrow();
	expect(() => generateDiagnosticBundle("")).toThrow();
});
