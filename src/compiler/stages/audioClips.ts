import type { StageInput, StageResult } from "../compileStage.ts";

export function compileAudioClips(_input: StageInput): StageResult {
	throw new Error("The audioClips stage is not written yet.");
}
