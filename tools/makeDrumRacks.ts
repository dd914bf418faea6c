// Makes the drum racks: node tools/run.mjs tools/makeDrumRacks.ts
// They hold the lengths of the cue sounds, so run it whenever makeCueSounds has changed these.
import { join } from "node:path";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { writeFileSafely } from "../src/services/safeFiles.ts";
import { drumRackFiles } from "./cues/drumRacks.ts";

for (const [place, content] of Object.entries(drumRackFiles())) {
	writeFileSafely(join(applicationRoot, "assets", place), content);
	console.log(`assets/${place}`);
}
