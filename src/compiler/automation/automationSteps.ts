import type { AutomationStep } from "../../writers/automationEnvelopes.ts";

/** Without the steps that change nothing and those that another one replaces on the same beat. */
export function realSteps(steps: readonly AutomationStep[], initialValue: number): AutomationStep[] {
	const changes: AutomationStep[] = [];
	for (const [index, step] of steps.entries()) {
		const isReplaced = steps[index + 1]?.startBeat === step.startBeat;
		if (!isReplaced && step.value !== (changes.at(-1)?.value ?? initialValue)) changes.push(step);
	}
	return changes;
}
