import { type TextKey, t } from "../texts/texts.ts";

const REASONS = new Map<string, TextKey>([
	["ENOSPC", "disk.full"],
	["EACCES", "disk.refused"],
	["EPERM", "disk.refused"],
	["EROFS", "disk.refused"],
	["ENOENT", "disk.noPlace"],
]);

/** The system's messages begin with a code: "ENOSPC: no space left on device, write". */
export function explainFailure(message = ""): string {
	const [code = ""] = message.split(":");
	const reason = REASONS.get(code);
	return reason ? `${t(reason)} (${message})` : message;
}
