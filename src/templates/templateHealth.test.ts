import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { afterAll, describe, expect, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { inspectAlsTemplate } from "./alsTemplateInspector.ts";
import {
	getBundledDefaultTemplateAssetPath,
	isBundledDefaultTemplatePath,
	verifyBundledDefaultTemplate,
} from "./bundledDefaultTemplate.ts";
import { verifyTemplateManifest } from "./manifest/manifestVerification.ts";
import { analyzePlaybackReferenceAls } from "./referenceSetReader.ts";
import { createTemplateContract } from "./templateContract.ts";
import { checkTemplateHealth } from "./templateHealth.ts";
import { DEFAULT_TEMPLATE_PATH, isBundledDefaultTemplatePathString } from "./templatePathHints.ts";

const folder = temporaryFolder(afterAll);

function file(name: string, content: string | Uint8Array): string {
	const path = join(folder, name);
	writeFileSync(path, content);
	return path;
}

describe("the application's own template", () => {
	const path = getBundledDefaultTemplateAssetPath();

	test("is complete, sound and has every track that the profile requires", () => {
		expect(verifyBundledDefaultTemplate()).toMatchObject({ status: "ok", issues: [] });
		expect(checkTemplateHealth({ templatePath: path })).toMatchObject({
			status: "ok",
			templateSource: "bundled_default",
		});
		const introspectionReport = inspectAlsTemplate(path);
		expect(introspectionReport).toMatchObject({ status: "ok", fileType: "gzip" });
		expect(createTemplateContract({ introspectionReport }).issues).toEqual([]);
	});

	test("reads as a reference set with groups and their members", () => {
		const { status, tracks, groups } = analyzePlaybackReferenceAls(path);
		expect(status).toBe("ok");
		const drums = groups.find(({ name }) => name === "DRUMS");
		expect(tracks.filter(({ trackGroupId }) => trackGroupId === drums?.id)).toHaveLength(5);
	});

	test.each([
		[DEFAULT_TEMPLATE_PATH, true, true],
		[` ${DEFAULT_TEMPLATE_PATH.replaceAll("/", "\\")} `, true, true],
		[path, true, true],
		[DEFAULT_TEMPLATE_PATH.toLowerCase(), false, true],
		[`/backup/${DEFAULT_TEMPLATE_PATH}`, false, true],
		["", false, false],
		[null, false, false],
	])("%j: the asset %s, by its text %s", (candidate, isAsset, looksLikeIt) => {
		expect(isBundledDefaultTemplatePath(candidate)).toBe(isAsset);
		expect(isBundledDefaultTemplatePathString(candidate)).toBe(looksLikeIt);
	});
});

test.each([
	["no path", null, ["Kein Template-Pfad angegeben."]],
	["no file", join(folder, "gone.als"), ["Template-Datei nicht gefunden."]],
	["an empty file", file("empty.als", ""), ["Template-Datei ist leer."]],
	["a placeholder", file("mock.ALS", "MOCK_ALS_PLACEHOLDER"), ["Template enthält MOCK_ALS_PLACEHOLDER."]],
	["another kind of file", file("set.txt", "text"), ["Template-Datei hat keine .als-Endung."]],
])("%s stops the build", (_, templatePath, messages) => {
	const { status, issues } = checkTemplateHealth({ templatePath });
	expect(status).toBe("blocker");
	expect(issues.map(({ message }) => message)).toEqual(messages);
});

test("a manifest's blockers count until the user accepts them", () => {
	const templatePath = file("sound.als", "<Ableton/>");
	const statusWith = (options: { manifest?: unknown; overrideUsed?: boolean }) =>
		checkTemplateHealth({ templatePath, templateVerifyReport: verifyTemplateManifest(options) }).status;
	expect(statusWith({})).toBe("warning");
	expect(statusWith({ manifest: {} })).toBe("blocker");
	expect(statusWith({ manifest: {}, overrideUsed: true })).toBe("ok");
});

test.each([
	["gone.als", null, "blocker", ["missing_file"]],
	["byte.als", "x", "warning", ["unsupported_format"]],
	[
		"damaged.als",
		gzipSync("<Ableton/>").subarray(0, 12),
		"warning",
		["gzip_decode_failed", "unsupported_format"],
	],
	["tracks.als", '\n<Ableton MinorVersion="12.1"/>', "warning", ["no_tracks"]],
])("%s cannot be inspected fully", (name, content, status, codes) => {
	const report = inspectAlsTemplate(content === null ? join(folder, name) : file(name, content));
	expect(report.status).toBe(status);
	expect(report.issues.map(({ code }) => code)).toEqual(
		codes.map((code) => `template_introspection_${code}`),
	);
});

test("locators are listed by name and time, in both readers", () => {
	const path = file(
		"locators.als",
		`<Ableton><LiveSet><Locators><Locators>
		<Locator Id="1"><Time Value="16.5" /><Name Value="Intro" /></Locator>
		<Locator Id="2"><Name Value="" /></Locator>
		</Locators></Locators></LiveSet></Ableton>`,
	);
	expect(inspectAlsTemplate(path).locators).toEqual([
		{ id: "locator_1", name: "Intro", time: "16.5" },
		{ id: "locator_2", name: "Locator 2", time: "unknown" },
	]);
	expect(analyzePlaybackReferenceAls(path).locators).toEqual([
		{ name: "Intro", time: 16.5 },
		{ name: "", time: 0 },
	]);
	expect(analyzePlaybackReferenceAls(join(folder, "gone.als"))).toMatchObject({
		status: "failed",
		tracks: [],
	});
});
