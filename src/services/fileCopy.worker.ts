import { mkdirSync } from "node:fs";
import { dirname } from "node:path";
import { errorMessage } from "../core/errorMessage.ts";
import { copySafely, flushFile } from "./safeFiles.ts";
import { answerItems } from "./workers.ts";

export interface FileCopyJob {
	source: string;
	target: string;
}

/** Gives why there is no copy. */
answerItems(({ source, target }: FileCopyJob): string | null => {
	try {
		mkdirSync(dirname(target), { recursive: true });
		copySafely(source, target);
		flushFile(target);
		return null;
	} catch (error) {
		return errorMessage(error);
	}
});
