// Loaded into every thread of a benchmark: lets it see what an export would take that flushes nothing.
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { getEnvironmentData } from "node:worker_threads";

const { fsyncSync } = fs;
fs.fsyncSync = (file) => {
	if (!getEnvironmentData("leavesUnflushed")) fsyncSync(file);
};
syncBuiltinESMExports();
