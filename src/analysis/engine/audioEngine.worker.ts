import { answerItems } from "../../services/workers.ts";
import { runEngine } from "./audioEngineSubprocess.ts";
import type { AudioOut } from "./engineRecords.ts";

/** Libraries that are missing for one song are missing for all. */
let withoutLibraries: AudioOut | null = null;

answerItems<Parameters<typeof runEngine>[0], AudioOut>(async (run) => {
	const reply = withoutLibraries ?? (await runEngine(run));
	if (reply.errorCode === "missing_dependencies") withoutLibraries = reply;
	return reply;
});
