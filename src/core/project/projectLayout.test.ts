import { expect, test } from "vitest";
import { resolveLegacyPath, resolveWritePath } from "./projectLayout.ts";

test.each([
	["project.gigloom.json", "project.gigloom.json"],
	["timeline-plan.json", "plans/timeline-plan.json"],
	["Timeline-Plan.json", ".build/plans/Timeline-Plan.json"],
	["asset-copy-report.json", "plans/asset-copy-report.json"],
	["cleanup-report.json", ".build/plans/cleanup-report.json"],
	["als-write-report.json", ".build/reports/als-write-report.json"],
	["final-als-integrity.json", ".build/reports/final-als-integrity.json"],
	["sample-ref-validation.json", ".build/validation/sample-ref-validation.json"],
	["project-after-write.XML", ".build/debug/project-after-write.XML"],
	["ltc-song-map.csv", ".build/plans/ltc-song-map.csv"],
])("%s lies at %s", (fileName, place) => {
	expect(resolveWritePath("/Shows/Tour", fileName)).toBe(`/Shows/Tour/GigLoom/${place}`);
});

test("a path keeps its own separator", () => {
	expect(resolveWritePath("C:\\Shows\\Tour", "timeline-plan.json")).toBe(
		"C:\\Shows\\Tour\\GigLoom\\plans\\timeline-plan.json",
	);
	expect(resolveLegacyPath("/Shows/AC\\DC/", "sync-state.json")).toBe(
		"/Shows/AC\\DC/GigLoom/sync-state.json",
	);
});
