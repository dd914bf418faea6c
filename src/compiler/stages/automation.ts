import type { StageInput, StageResult } from "../compileStage.ts";

export function compileAutomation(_input: StageInput): StageResult {
	throw new Error("The automation stage is not written yet.");
}
