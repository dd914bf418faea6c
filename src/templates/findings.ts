/** What a look at a template found, without the texts that the issue catalog adds. */
export interface TemplateFinding {
	code: string;
	severity: "blocker" | "warning";
	message: string;
}

export type FindingStatus = "ok" | "warning" | "blocker";

/** The gravest severity among the findings. */
export function findingStatus(findings: { severity: string }[]): FindingStatus {
	const severities = new Set(findings.map(({ severity }) => severity));
	return severities.has("blocker") ? "blocker" : severities.has("warning") ? "warning" : "ok";
}
