import type { StageInput, StageResult } from "../compileStage.ts";

export function compileMidiClips(_input: StageInput): StageResult {
	throw new Error("The midiClips stage is not written yet.");
}
