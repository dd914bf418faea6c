// Makes the template set with its manifest, and the donors: node tools/run.mjs tools/makeTemplate.ts
import { join } from "node:path";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { writeFileSafely } from "../src/services/safeFiles.ts";
import { templateFiles } from "./template/files.ts";

for (const [place, content] of Object.entries(templateFiles())) {
	writeFileSafely(join(applicationRoot, "assets", place), content);
	console.log(`assets/${place}`);
}
