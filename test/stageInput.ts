import type { CompileStage, EditedSet, StageInput } from "../src/compiler/compileStage.ts";
import { setText } from "../src/live-set/openSets.ts";
import { readAlsXml } from "../src/live-set/setFile.ts";
import type { PlannedShow } from "../src/planning/plannedShow.ts";
import { getBundledDefaultTemplateAssetPath } from "../src/templates/bundledDefaultTemplate.ts";

const template = setText(readAlsXml(getBundledDefaultTemplateAssetPath()));

/** What a stage gets to put a planned show into the shipped template set, unless the values say otherwise. */
export function stageInput(show: PlannedShow, values: Partial<StageInput>): StageInput {
	return {
		set: template,
		reference: template,
		projectPath: "",
		show,
		automationPlan: null,
		options: {},
		manualVerify: null,
		existingIntegrity: null,
		...values,
	};
}

/** The set as the stage leaves it; there is none when the stage refuses. */
export function editedSet(stage: CompileStage, input: StageInput): EditedSet {
	const result = stage(input);
	if ("failureCode" in result) throw new Error(result.failureCode);
	return result;
}
