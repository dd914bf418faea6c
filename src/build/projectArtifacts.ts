import type { Message } from "../core/messages.ts";

/** What came of an export. Everything else about it lies in the project folder. */
export interface ProjectArtifactsResult {
	/** Null when the plan was refused before anything was made. */
	projectPath: string | null;
	/** The set that stands in the project now: after a failed export the last one, if there is one. */
	targetAlsPath: string | null;
	hasAls: boolean;
	/** "assisted_only" is a project folder for a set that the user makes. */
	buildMode: "experimental_als_write" | "template_copy" | "assisted_only";
	/**
	 * Only "generated_with_real_als" means a new, complete set. Whoever asked for less, down to none at all, gets
	 * "generated_with_template_copy".
	 */
	buildStatus: "generated_with_real_als" | "generated_with_template_copy" | "assisted_only" | "failed";
	/** Why there is no new set, then what it lacks. */
	blockers: Message[];
	/** Every stem that did not reach the set, and what else to know before the show. */
	warnings: Message[];
	/** What became of click and cues; missing where there is no new set. */
	cueClick?: StepOutcome;
	/** Missing also where the project is for Live 12. */
	live11Downgrade?: StepOutcome;
}

export interface StepOutcome {
	ok: boolean;
	reason?: string;
	error?: string;
}
