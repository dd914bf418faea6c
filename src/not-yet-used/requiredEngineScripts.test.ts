import { readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { applicationRoot } from "../services/applicationRoot.ts";
import { evaluateEngineScripts, REQUIRED_ENGINE_SCRIPTS } from "./requiredEngineScripts.ts";

test("names each missing or empty file of the engine", () => {
	const scripts = readdirSync(join(applicationRoot, "scripts"), { recursive: true, encoding: "utf8" })
		.filter((name) => name.endsWith(".py"))
		.map((name) => name.replaceAll("\\", "/"));
	expect(REQUIRED_ENGINE_SCRIPTS.map(({ name }) => name).sort()).toEqual(scripts.sort());

	const staged = scripts.map((name) => ({ name, exists: true, size: 1 }));
	expect(evaluateEngineScripts(staged)).toEqual({ ok: true, problems: [] });
	const damaged = staged
		.filter(({ name }) => name !== "analyze_audio.py")
		.map((file) => (file.name === "engine/audio.py" ? { ...file, size: 0 } : file));
	const { ok, problems } = evaluateEngineScripts(damaged);
	expect(ok).toBe(false);
	expect(problems).toMatchObject([
		{ name: "analyze_audio.py", reason: "missing" },
		{ name: "engine/audio.py", reason: "empty" },
	]);
});
