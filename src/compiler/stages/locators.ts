import type { StageInput, StageResult } from "../compileStage.ts";

export function compileLocators(_input: StageInput): StageResult {
	throw new Error("The locators stage is not written yet.");
}
