import { readFileSync } from "node:fs";
import { dirname } from "node:path";
import { listFilesInFolder } from "../../import/filesInFolder.ts";
import { sha256 } from "../../services/digest.ts";
import { getResolvedAudioScriptPath } from "./audioEngineSubprocess.ts";

/** Another version of the engine hears, unpacks and mixes in another way. */
export function digestOfEngine(): string {
	const folder = dirname(getResolvedAudioScriptPath());
	const scripts = listFilesInFolder(folder).filter(({ name }) => name.endsWith(".py"));
	return sha256(scripts.map(({ path }) => readFileSync(path, "utf8")).join("\n"));
}
