import { expect, test } from "vitest";
import { evaluateEngineScripts, REQUIRED_ENGINE_SCRIPTS } from "./requiredEngineScripts.ts";

test("names each missing or empty file of the engine", () => {
	const staged = REQUIRED_ENGINE_SCRIPTS.map(({ name }) => ({ name, exists: true, size: 1 }));
	expect(evaluateEngineScripts(staged)).toEqual({ ok: true, problems: [] });
	const [, second, ...others] = staged;
	const { ok, problems } = evaluateEngineScripts([
		{ name: second?.name ?? "", exists: true, size: 0 },
		...others,
	]);
	expect(ok).toBe(false);
	expect(problems).toMatchObject([
		{ name: "analyze_audio.py", reason: "missing" },
		{ name: "mix_stems.py", reason: "empty" },
	]);
});
