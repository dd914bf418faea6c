import { createHash } from "node:crypto";
import {
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	utimesSync,
	writeFileSync,
} from "node:fs";
import { statfs } from "node:fs/promises";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { sine, Tape } from "../../test/makeAudio.ts";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { setApplicationFolders } from "../services/applicationPaths.ts";
import { cachingMixStem, mixCacheDir, mixCachePathsFor, premixMaster } from "./mixCache.ts";
import { mixCacheKey } from "./mixCacheKey.ts";

vi.mock("node:fs/promises", { spy: true });

const folder = temporaryFolder(afterAll);
const stemPaths = [join(folder, "Bass.wav"), join(folder, "Keys.wav")];

function record(path: string, hertz: number): void {
	writeFileSync(path, new Tape(1, 48000).add(sine(hertz, 0.2)).toWav());
}

beforeAll(() => {
	setApplicationFolders({ userData: join(folder, "user data"), documents: folder });
	for (const [index, path] of stemPaths.entries()) record(path, 100 * (index + 1));
});

/** The mix, which has to be there. */
async function premix() {
	const result = await premixMaster({ stemPaths });
	if (!result.ok) throw new Error(result.error);
	return result;
}

test("the key covers path, time and size of each stem and how the mix is written", () => {
	const stems = [{ path: "/Ä/Kick.wav", mtime: 1_700_000_000_123, size: 42 }];
	const text = `{"v":1,"stems":[["/Ä/Kick.wav",1700000000123,42]],"rate":48000,"bd":24,"peak":-1}`;
	const key = createHash("sha256").update(text).digest("hex");
	for (const params of [{}, { sampleRate: "48000", bitDepth: null, peakDbfs: "" }, { sampleRate: "fast" }]) {
		expect(mixCacheKey(stems, params)).toBe(key);
	}
	expect(mixCacheKey(stems, { peakDbfs: -0.5 })).not.toBe(key);
});

test("a mix is made once, until a stem changes", async () => {
	const [first, second] = await Promise.all([premix(), premix()]);
	expect(first).toMatchObject({ cached: false, mixMeta: { output_duration_seconds: 1, stems: [{}, {}] } });
	expect(second).toEqual(first);
	expect(await premix()).toMatchObject({ cached: true, path: first.path });

	writeFileSync(mixCachePathsFor(first.key).json, "{");
	expect(await premix()).toMatchObject({ cached: false, path: first.path });

	const [bass = ""] = stemPaths;
	record(bass, 150);
	utimesSync(bass, 1, 1);
	const changed = await premix();
	expect(changed.cached).toBe(false);
	const mix = readFileSync(changed.path);
	expect(mix.equals(readFileSync(first.path))).toBe(false);

	// Its name, size and time are those of the old one.
	record(`${bass}.new`, 200);
	utimesSync(`${bass}.new`, 1, 1);
	renameSync(`${bass}.new`, bass);
	expect(await premix()).toMatchObject({ cached: false, path: changed.path });
	expect(readFileSync(changed.path).equals(mix)).toBe(false);
});

test("what cannot be mixed says why, and holds up nothing", async () => {
	expect(await premixMaster({ stemPaths: [""] })).toEqual({ ok: false, error: "no_playable_stems" });
	const missing = await premixMaster({ stemPaths: [join(folder, "Missing.wav")] });
	expect(missing).toEqual({ ok: false, error: expect.stringMatching(/^stat_failed: .*Missing\.wav/) });
	const text = join(folder, "Text.wav");
	writeFileSync(text, "no audio");
	const [failed, after] = await Promise.all([premixMaster({ stemPaths: [text] }), premix()]);
	expect(failed).toEqual({ ok: false, error: expect.stringContaining("Text.wav") });
	expect(after.ok).toBe(true);
});

test("a mixer that is ended leaves nothing behind", async () => {
	const script = join(folder, "mixer.py");
	const lines = [
		"import os, signal, sys",
		'output = sys.argv[sys.argv.index("--output") + 1]',
		'open(f"{output}.{os.getpid()}.part", "w").close()',
		"os.kill(os.getpid(), signal.SIGKILL)",
	];
	writeFileSync(script, lines.join("\n"));
	vi.stubEnv("GIGLOOM_MIX_SCRIPT", script);
	const output = join(folder, "ended", "Song.wav");
	mkdirSync(dirname(output));
	await expect(cachingMixStem(stemPaths, output, { targetPeakDbfs: -3 })).rejects.toThrow("exited");
	expect(readdirSync(dirname(output))).toEqual([]);
	vi.unstubAllEnvs();
});

test("an export takes the page's mix, and leaves its own", async () => {
	const { path } = await premix();
	const output = join(folder, "Song.wav");
	expect(await cachingMixStem(stemPaths, output)).toMatchObject({ cache_hit: true, output_path: output });
	expect(readFileSync(output).equals(readFileSync(path))).toBe(true);

	const other = { targetSampleRate: 44100 };
	const disk = await statfs(folder);
	// The show's other songs need what is left of it.
	vi.mocked(statfs).mockResolvedValueOnce({ ...disk, bavail: 1000 });
	expect(await cachingMixStem(stemPaths, output, other)).not.toHaveProperty("cache_hit");
	expect(await cachingMixStem(stemPaths, output, other)).not.toHaveProperty("cache_hit");
	expect(await cachingMixStem(stemPaths, output, other)).toHaveProperty("cache_hit", true);
	await expect(cachingMixStem([join(folder, "Missing.wav")], output)).rejects.toThrow("Missing.wav");
});

test("the oldest mixes go", async () => {
	const { wav, json } = mixCachePathsFor("oldest");
	for (const path of [wav, json]) writeFileSync(path, "{}");
	utimesSync(wav, 1, 1);
	for (let index = 0; index < 60; index += 1) writeFileSync(mixCachePathsFor(`other ${index}`).wav, "");
	record(stemPaths[0] ?? "", 300);
	const { path } = await premix();
	const mixes = readdirSync(mixCacheDir()).filter((name) => name.endsWith(".wav"));
	expect(mixes).toHaveLength(60);
	expect([wav, json, path].map((file) => existsSync(file))).toEqual([false, false, true]);
});
