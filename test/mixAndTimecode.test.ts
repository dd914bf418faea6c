import { execFileSync, spawnSync } from "node:child_process";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { generateLtcWav } from "../src/writers/timecode/ltcAudio.ts";
import { wavFile } from "./audioFiles.ts";
import { engine, pathOf, save } from "./engineScripts.ts";
import { noise, sine, Tape } from "./makeAudio.ts";

describe("mix and timecode", () => {
	/** The samples of a file as its 32-bit integers, channel after channel within a frame. */
	function samplesOf(path: string): Int32Array {
		const raw = execFileSync("ffmpeg", ["-v", "error", "-i", path, "-f", "s32le", "-"], {
			maxBuffer: 2 ** 28,
		});
		return new Int32Array(raw.buffer.slice(raw.byteOffset, raw.byteOffset + raw.length));
	}
	const highestOf = (samples: Int32Array) =>
		samples.reduce((high, sample) => Math.max(high, Math.abs(sample)), 0);

	it("adds stems to the last bit, and gives the same bytes every time", () => {
		const stems = [
			save("mono.wav", new Tape(5, 48000).add(sine(1000, 0.25)).toWav()),
			save("short.wav", new Tape(3, 48000).add(sine(300, 0.25)).toWav({ bitDepth: 24, channels: 2 })),
		];
		const mixes = ["mix 1.wav", "mix 2.wav"].map((name) => {
			const reply = engine("mix_stems.py", [
				"--stems",
				...stems,
				"--output",
				pathOf(name),
				"--bit-depth",
				"24",
			]);
			expect(reply).toMatchObject({ ok: true, output_path: pathOf(name), output_duration_seconds: 5 });
			expect(reply).toMatchObject({ limiter_engaged: false, stems: [{}, {}] });
			return readFileSync(pathOf(name));
		});
		expect(mixes[0]?.equals(mixes[1] ?? Buffer.alloc(0))).toBe(true);
		const [mono, short, mix] = [...stems, pathOf("mix 1.wav")].map(samplesOf) as [
			Int32Array,
			Int32Array,
			Int32Array,
		];
		expect(mix).toHaveLength(5 * 48000 * 2);
		expect(mix.every((sample, index) => sample === (mono[index >> 1] ?? 0) + (short[index] ?? 0))).toBe(true);
	});

	it("lowers what is too loud for the target, from the first sample on, and only there", () => {
		const loud = new Tape(10, 44100)
			.add(sine(200, 0.3))
			.add(() => 0.6, 0, 0.0005)
			.add(sine(330, 0.6), 5, 0.5);
		const stem = save("loud.wav", loud.toWav());
		const output = pathOf("limited.wav");
		const reply = engine("mix_stems.py", [
			...["--stems", stem, stem, "--output", output],
			...["--rate", "48000", "--bit-depth", "16", "--target-peak-dbfs", "-1"],
		]);
		expect(reply).toMatchObject({ ok: true, limiter_engaged: true, output_duration_seconds: 10 });
		expect(reply.limiter_gain_linear).toBeCloseTo(0.891 / 1.8, 1);
		expect(reply.peak_after_limit_dbfs).toBeLessThanOrEqual(-0.99);
		const samples = samplesOf(output);
		expect(highestOf(samples) / 2 ** 31).toBeCloseTo(0.891, 2);
		expect(highestOf(samples.subarray(96000, 4 * 96000)) / 2 ** 31).toBeCloseTo(0.6, 2);
	});

	it("makes an empty mix of a stem without audio", () => {
		const reply = engine("mix_stems.py", [
			"--stems",
			save("empty.wav", wavFile()),
			"--output",
			pathOf("none.wav"),
		]);
		expect(reply).toMatchObject({ ok: true, output_duration_seconds: 0, limiter_engaged: false });
	});

	it("unpacks stems at their full length: lossless ones bit for bit, others without the encoder's silence", () => {
		const sound = new Tape(8.7, 44100).add(sine(440, 0.5));
		const stem = save("stem.wav", sound.toWav());
		for (const packed of ["flac", "mp3", "ogg"].map((type) => pathOf(`stem.${type}`))) {
			execFileSync("ffmpeg", ["-v", "error", "-i", stem, "-q:a", "4", packed]);
			const output = `${packed}.wav`;
			const reply = engine("unpack_stem.py", ["--input", packed, "--output", output]);
			expect(reply).toMatchObject({ ok: true, output_duration_seconds: 8.7, cut_off: false });
			const [samples, original] = [samplesOf(output), samplesOf(stem)];
			expect(samples).toHaveLength(original.length);
			const difference = highestOf(samples.map((sample, index) => sample - (original[index] ?? 0)));
			expect(difference / 2 ** 31).toBeLessThanOrEqual(packed.endsWith("flac") ? 0 : 0.05);
		}
	});

	it.each(["flac", "mp3", "ogg", "opus"])(
		"plays a half-copied %s file up to its end, and says so",
		(type) => {
			const [whole, half] = [pathOf(`whole.${type}`), pathOf(`half.${type}`)];
			const stem = save("long.wav", new Tape(20, 48000).add(noise(0.1)).toWav());
			execFileSync("ffmpeg", ["-v", "error", "-i", stem, whole]);
			const contents = readFileSync(whole);
			writeFileSync(half, contents.subarray(0, contents.length / 2));
			const output = pathOf(`half ${type}.wav`);
			const unpacked = engine("unpack_stem.py", ["--input", half, "--output", output]);
			const seconds = samplesOf(output).length / 48000;
			expect(seconds).toBeGreaterThan(7);
			expect(seconds).toBeLessThan(13);
			expect(unpacked).toMatchObject({ cut_off: true, output_duration_seconds: seconds });
			const mixed = engine("mix_stems.py", ["--stems", whole, half, "--output", output]);
			expect(mixed.stems).toMatchObject([
				{ cut_off: false, duration_seconds: 20 },
				{ cut_off: true, duration_seconds: seconds },
			]);
		},
	);

	it("plays MP3 files to their end that do not tell their length, or only that of their first part", () => {
		const stem = save(
			"quiet start.wav",
			new Tape(10, 44100).add(sine(440, 0.001)).add(noise(0.3), 3).toWav(),
		);
		const [whole, untold, stereo] = [[], ["-write_xing", "0"], ["-ac", "2"]].map((options, index) => {
			const path = pathOf(`part ${index}.mp3`);
			execFileSync("ffmpeg", ["-v", "error", "-i", stem, "-q:a", "4", ...options, path]);
			return readFileSync(path);
		}) as [Buffer, Buffer, Buffer];
		const files: [parts: Buffer[], seconds: number, cutOff: boolean][] = [
			[[whole], 10, false],
			[[untold], 10, false],
			[[untold, Buffer.alloc(70_000), untold], 20, false],
			[[whole, whole], 20, false],
			[[whole, stereo], 10, true],
		];
		const [told, guessed] = files.map(([parts, seconds, cutOff], index) => {
			const [input, output] = [save(`${index}.mp3`, Buffer.concat(parts)), pathOf(`${index}.wav`)];
			const reply = engine("unpack_stem.py", ["--input", input, "--output", output]);
			expect([Math.round(reply.output_duration_seconds), reply.cut_off]).toEqual([seconds, cutOff]);
			return samplesOf(output);
		}) as [Int32Array, Int32Array];
		// Only the first file tells how much silence the encoder has put before the sound.
		const difference = told.map((sample, index) => sample - (guessed[index + 1105] ?? 0));
		expect(highestOf(difference) / 2 ** 31).toBeLessThan(1e-6);
	});

	it("names all stems that it cannot read, and leaves no mix behind", () => {
		const good = save("good.wav", new Tape(20, 44100).add(noise(0.1)).toWav());
		const samples = new Float32Array(6 * 48000).fill(1e9, 5 * 48000);
		const noAudio = wavFile({ encoding: 3, bitDepth: 32, data: new Uint8Array(samples.buffer) });
		const damaged = save("damaged.wav", noAudio);
		const mix = (...stems: string[]) =>
			engine("mix_stems.py", ["--stems", ...stems, "--output", pathOf("never.wav")]);
		const missing = mix(pathOf("gone.wav"), good);
		expect(missing).toMatchObject({
			ok: false,
			error: expect.stringContaining("ENOENT: "),
			unreadable_stems: [0],
		});
		expect(mix(good, damaged, good, damaged)).toMatchObject({ ok: false, unreadable_stems: [1, 3] });
		expect(readdirSync(pathOf("")).filter((name) => name.startsWith("never"))).toEqual([]);
	});

	it("says in the system's words why there is no room for a file", () => {
		const stem = save("long.wav", new Tape(20, 44100).toWav());
		const limited = 'ulimit -f 100; exec python3 "$@"';
		const program = join(applicationRoot, "scripts/mix_stems.py");
		const args = ["-c", limited, "sh", program, "--stems", stem, "--output", pathOf("too long.wav")];
		const reply = JSON.parse(spawnSync("sh", args, { encoding: "utf8" }).stdout);
		expect(reply).toMatchObject({ ok: false, error: "EFBIG: File too large" });
		expect(readdirSync(pathOf("")).filter((name) => name.startsWith("too long"))).toEqual([]);
	});

	it.each(["left", "right"])(
		"lays timecode on the %s channel, bit for bit, and the programme on the other",
		(side) => {
			const program = save(
				"program.wav",
				new Tape(4, 48000).add(sine(440, 0.5)).toWav({ bitDepth: 24, channels: 2 }),
			);
			const { filePath: ltc } = generateLtcWav({ filePath: pathOf("ltc.wav"), durationSeconds: 3.5 });
			const output = pathOf(`${side}.wav`);
			const reply = engine("stripe_ltc.py", [
				...["--program", program, "--ltc", ltc, "--output", output, "--ltc-channel", side],
			]);
			expect(reply).toMatchObject({ ok: true, output_path: output });
			const [striped, timecode, music] = [output, ltc, program].map(samplesOf) as [
				Int32Array,
				Int32Array,
				Int32Array,
			];
			const ltcChannel = side === "left" ? 0 : 1;
			const isRight = striped.every((sample, index) =>
				index % 2 === ltcChannel ? sample === (timecode[index >> 1] ?? 0) : sample === music[index],
			);
			expect(isRight).toBe(true);
		},
	);
});
