import { expect, test } from "vitest";
import { createBuildPlan, validateBuildPlanSchema } from "./buildPlan.ts";

test("a missing plan fails every check", () => {
	const { status, issues, summary } = validateBuildPlanSchema(undefined);
	expect(status).toBe("blocker");
	expect(issues[0]?.message).toBe("BuildPlan fehlt oder ist ungültig.");
	expect(summary).toMatchObject({ blockers: 13, warnings: 3 });
});

test("the check finds what the build would stumble over", () => {
	const plan = {
		...createBuildPlan({ targetProjectName: "Tour" }),
		busTracks: [],
		stemPlacements: [
			{
				songId: "a",
				songName: " ",
				assignedStemSlot: "Drums",
				targetGroupName: "DRUMS",
				absoluteStartBeat: 0,
			},
		],
		sectionClipPlans: [{ sectionName: "Verse", targetTrack: "" }],
		automationPlans: { cueAutomation: [{ songId: "a" }], other: null },
	};
	const { issues } = validateBuildPlanSchema(plan);
	expect(issues.map(({ severity, message }) => `${severity}: ${message}`)).toEqual([
		"blocker: BuildPlan Feld fehlt/ungültig: projectId",
		"warning: BuildPlan Feld fehlt/ungültig: templateVerifySummary",
		"warning: BuildPlan Feld fehlt/ungültig: stemValidationSummary",
		"warning: BuildPlan Feld fehlt/ungültig: validationSettingsSnapshot",
		"blocker: StemPlacement ohne songId/songName/assignedStemSlot.",
		"blocker: StemPlacement mit Group-Target hat keine targetLaneName.",
		"warning: StemPlacement ohne Beatbereich oder Status.",
		"warning: SectionClipPlan unvollständig.",
		"warning: AutomationPlan unvollständig (type/parameter/writeMode/status).",
		"warning: Songbezogene Automation ohne absolute Beats.",
	]);
});
