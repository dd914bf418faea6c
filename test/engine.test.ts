import { execFile, execFileSync, spawn, spawnSync } from "node:child_process";
import { join } from "node:path";
import { promisify } from "node:util";
import { beforeAll, describe, expect, it } from "vitest";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { wavFile } from "./audioFiles.ts";
import { engine, loudnessOf, pathOf, save } from "./engineScripts.ts";
import {
	balladBeat,
	chord,
	click,
	jigBeat,
	noise,
	note,
	oddBeat,
	type Pattern,
	play,
	rockBeat,
	sine,
	struck,
	Tape,
	waltzBeat,
} from "./makeAudio.ts";

type Result = Record<string, unknown>;

/** What the engine measures in the files of one song, by name. */
async function hear(stems: readonly (readonly [name: string, role: string])[]): Promise<Map<string, Result>> {
	const paths = stems.map(([name]) => pathOf(`${name}.wav`));
	const program = join(applicationRoot, "scripts/analyze_audio.py");
	const args = [program, "--files", ...paths, "--roles", ...stems.map(([, role]) => role)];
	const reply = JSON.parse((await promisify(execFile)("python3", args)).stdout);
	expect(reply).toMatchObject({ ok: true, version: 1 });
	expect(Object.keys(reply.results)).toEqual(paths);
	return new Map(stems.map(([name], index) => [name, reply.results[paths[index] ?? ""]]));
}

function stereo(left: Tape, right: Tape): Buffer {
	const both = new Tape(2 * left.seconds);
	for (const [side, { samples }] of [left, right].entries()) {
		for (const [index, sample] of samples.entries()) both.samples[2 * index + side] = sample;
	}
	return wavFile({ sampleRate: left.sampleRate, channels: 2, data: both.toWav().subarray(44) });
}

/** The bars on which sections start. */
function barsOf(result: Result | undefined, barSeconds: number): number[] {
	const sections = result?.sections as { startSeconds: number }[];
	return sections.map(({ startSeconds }) => Math.round(startSeconds / barSeconds));
}

describe("analysis of a file", () => {
	const inMinor = [
		[54, 57, 61],
		[59, 62, 66],
		[61, 65, 68],
		[54, 57, 61],
	].map((notes) => chord(notes));
	const inMajor = [
		[48, 52, 55],
		[53, 57, 60],
		[55, 59, 62],
		[48, 52, 55],
	].map((notes) => chord(notes, [0]));
	const withBeat = (beat: Pattern[], chords: Pattern[][]) => chords.map((patterns) => [...beat, ...patterns]);

	/** Chords alone for 8 bars, with drums for 12, drums alone for 8, and everything to the end. */
	const changing = new Tape(76);
	play(changing, inMinor, { bpm: 120, toBar: 20 });
	play(changing, [rockBeat], { bpm: 120, fromBar: 8 });
	play(changing, inMinor, { bpm: 120, fromBar: 28 });

	/** So many bars at each tempo, one after another. */
	const inTempos = (bars: Pattern[][], tempos: [count: number, bpm: number][]) => {
		const lengths = tempos.map(([count, bpm]) => (count * 4 * 60) / bpm);
		const tape = new Tape(lengths.reduce((sum, length) => sum + length));
		let start = 0;
		for (const [index, length] of lengths.entries()) {
			tape.lay(play(new Tape(length), bars, { bpm: tempos[index]?.[1] ?? 0 }).samples, start);
			start += length;
		}
		return tape;
	};
	const faster: [number, number][] = [
		[20, 100],
		[26.4, 132],
	];
	const fasterAtEnd: [number, number][] = [
		[34, 100],
		[14, 132],
	];
	const rising = Array.from({ length: 40 }, (_, bar): [number, number] => [1, 120 + bar]);
	const withOddBar: [number, number][] = [
		[17 + 7 / 8, 120],
		[18, 120],
	];
	const slowingDown: [number, number][] = [
		[32, 120],
		[1, 105],
		[1, 85],
		[1, 70],
	];

	/** In the silence after it, some noise repeats. */
	const ending = play(new Tape(112), withBeat(rockBeat, inMinor), { bpm: 120, toBar: 36 });
	const faint = { sound: noise(0.001), beats: [0, 1, 2, 3], lengthBeats: 0.1 };
	play(ending, [[faint]], { bpm: 132, fromBar: 40 });

	/** Before a minute without music, a bar strikes between the beats. */
	const pausing = play(new Tape(210), withBeat(rockBeat, inMinor), { bpm: 120, toBar: 40 });
	const offBeats = { sound: struck(noise(0.4), 0.05), beats: [0.5, 1.5, 2.5, 3.5] };
	play(pausing, [[offBeats]], { bpm: 120, fromBar: 40, toBar: 41 });
	play(pausing, withBeat(rockBeat, inMinor), { bpm: 120, fromBar: 71 });

	const eighths = [...click, { sound: struck(sine(700, 0.4), 0.01), beats: [0.5, 1.5, 2.5, 3.5] }];
	const sixEighths = [
		{ sound: struck(sine(1600), 0.01), beats: [0] },
		{ sound: struck(sine(1000), 0.01), beats: [0.5, 1, 1.5, 2, 2.5] },
	];
	const files: [name: string, role: string, tape: Tape][] = [
		["click", "click", play(new Tape(30), [click], { bpm: 93.7 })],
		["count-in", "click", play(new Tape(30), [click], { bpm: 120, toBar: 2 })],
		["half-time click", "click", play(new Tape(30), [click], { bpm: 117.3 / 2 })],
		["late click", "click", new Tape(30).lay(play(new Tape(20), [click], { bpm: 120 }).samples, 0.2)],
		["moved click", "click", new Tape(45).lay(play(new Tape(40), [click], { bpm: 117.3 }).samples, 0.06)],
		["moved slow click", "click", new Tape(45).lay(play(new Tape(40), [click], { bpm: 64 }).samples, 0.06)],
		["even click", "click", play(new Tape(45), [click], { bpm: 117.3 })],
		["eighths", "click", new Tape(30).lay(play(new Tape(30), [eighths], { bpm: 100 }).samples, -0.1)],
		["six eighths", "click", play(new Tape(30), [sixEighths], { bpm: 135, beatsPerBar: 3 })],
		["six slow eighths", "click", play(new Tape(30), [sixEighths], { bpm: 84, beatsPerBar: 3 })],
		["unlabelled click", "misc", play(new Tape(30, 48000), [click], { bpm: 128 })],
		["chords", "misc", play(new Tape(40), inMajor, { bpm: 120 })],
		["minor", "master", play(new Tape(45), withBeat(rockBeat, inMinor), { bpm: 117.3 })],
		["slow", "master", play(new Tape(45, 48000), withBeat(rockBeat, inMinor), { bpm: 79 })],
		[
			"late",
			"master",
			new Tape(46).lay(play(new Tape(45), withBeat(rockBeat, inMinor), { bpm: 117.3 }).samples, 0.1),
		],
		["ballad", "drums", play(new Tape(45), [balladBeat], { bpm: 68.5 })],
		["waltz", "master", play(new Tape(45), withBeat(waltzBeat, inMajor), { bpm: 99, beatsPerBar: 3 })],
		["jig", "master", play(new Tape(45), withBeat(jigBeat, inMinor), { bpm: 96, beatsPerBar: 3 })],
		["odd bars", "master", play(new Tape(45), withBeat(oddBeat, inMajor), { bpm: 150, beatsPerBar: 3.5 })],
		["changing", "master", changing],
		["faster", "master", inTempos(withBeat(rockBeat, inMinor), faster)],
		["faster at the end", "master", inTempos(withBeat(rockBeat, inMinor), fasterAtEnd)],
		["rising", "master", inTempos(withBeat(rockBeat, inMinor), rising)],
		["faster click", "click", inTempos([click], faster)],
		["moved faster click", "click", new Tape(96).lay(inTempos([click], faster).samples, 0.06)],
		["odd bar", "master", inTempos(withBeat(rockBeat, inMinor), withOddBar)],
		["slowing down", "master", inTempos(withBeat(rockBeat, inMinor), slowingDown)],
		["ending", "master", ending],
		["pausing", "master", pausing],
		["drums alone", "", play(new Tape(30), [waltzBeat], { bpm: 104, beatsPerBar: 3 })],
		[
			"even beat",
			"",
			play(new Tape(30), [[{ sound: sine(60), beats: [0, 1, 2, 3], lengthBeats: 0.1 }]], { bpm: 90 }),
		],
	];
	const measured = new Map<string, Result>();

	beforeAll(async () => {
		for (const [name, , tape] of files) save(`${name}.wav`, tape.toWav());
		// The last click begins a moment before the end.
		const bpm = 128.1;
		const music = play(new Tape(30), withBeat(rockBeat, inMinor), { bpm });
		save("playback.wav", stereo(play(new Tape(30), [click], { bpm }), music));
		save("noise.wav", new Tape(10).add(noise(0.1)).toWav());
		save("silence.wav", new Tape(5).toWav());
		save("broken.wav", Buffer.from("no audio"));
		save("no floats.wav", wavFile({ encoding: 3, bitDepth: 32, data: Buffer.alloc(400_000, 0x7e) }));
		const songs = [...files, ["playback", "misc"]].map(([name, role]) => [[name, role]] as const);
		const noMusic = ["noise", "silence", "broken", "missing", "no floats"].map(
			(name) => [name, "fx"] as const,
		);
		for (const results of await Promise.all([...songs, noMusic].map(hear))) {
			for (const [name, result] of results) measured.set(name, result);
		}
	});
	const resultOf = (name: string) => measured.get(name);

	it.each([
		["click", 93.7, 0.005],
		["count-in", 120, 0.005],
		["six eighths", 90, 0.01],
		["six slow eighths", 56, 0.01],
		["unlabelled click", 128, 0.02],
		["minor", 117.3, 0.1],
		["slow", 79, 0.1],
		["ballad", 68.5, 0.1],
		["waltz", 99, 0.1],
		["jig", 64, 0.1],
		["odd bars", 150, 0.1],
		["changing", 120, 0.1],
		["drums alone", 104, 0.1],
		["even beat", 90, 0.1],
	])("measures the tempo of %s", (name, bpm, tolerance) => {
		const error = Math.abs(Number(resultOf(name)?.tempoBpm) - bpm);
		expect(error).toBeLessThan(tolerance);
	});

	it("tells a click by its pulses, and takes neither key nor sections from it", () => {
		for (const name of ["click", "unlabelled click"]) {
			expect(resultOf(name)).toMatchObject({ tempoSource: "click_onset_regression", clickDetected: true });
			expect(resultOf(name)).not.toHaveProperty("keyEstimate");
			expect(resultOf(name)).not.toHaveProperty("sections");
		}
		for (const name of ["minor", "chords"]) expect(resultOf(name)).not.toHaveProperty("clickDetected");
	});

	it("hears where the beats of a click lie, and its end", () => {
		const heard = ["click", "late click", "eighths"].map((name) => {
			const { clickOffsetSeconds, lastSoundSeconds } = resultOf(name) ?? {};
			return [Number(clickOffsetSeconds).toFixed(2), Math.round(Number(lastSoundSeconds))];
		});
		// The first one that is heard of the eighths is an upbeat.
		expect(heard).toEqual([
			["0.00", 30],
			["0.20", 20],
			["-0.10", 30],
		]);
	});

	it("tells whether a click of one tempo stays with a file", () => {
		const steady = ["minor", "changing", "ending", "pausing"];
		const changed = ["faster", "faster at the end", "rising", "odd bar", "slowing down"];
		const told = [...steady, ...changed, "noise"].map((name) => [name, resultOf(name)?.keepsTempo]);
		expect(told).toEqual([
			...steady.map((name) => [name, true]),
			...changed.map((name) => [name, false]),
			["noise", undefined],
		]);
	});

	it("tells when a click counts, and the tempo in which it begins", () => {
		const runsOf = (name: string) => {
			const { clickBeats, clickAccents } = resultOf(name) ?? {};
			const runs = [clickBeats, clickAccents] as number[][][];
			return runs.map((list) => list.map((run) => run.map((value) => Number(value.toFixed(1)))));
		};
		expect(runsOf("faster click")).toEqual([
			[
				[0, 48, 80],
				[48.5, 95.7, 104],
			],
			[
				[0, 48, 20],
				[49.8, 95.3, 25],
			],
		]);
		expect(runsOf("eighths")).toEqual([[[0.5, 29.3, 48]], [[2.3, 28.7, 11]]]);
		expect(Number(resultOf("faster click")?.tempoBpm)).toBeCloseTo(100, 1);
	});

	it("finds the click of a playback on one of its sides", () => {
		const found = Array.from(measured).filter(([, { clickOnOneSide }]) => clickOnOneSide);
		expect(found.map(([name]) => name)).toEqual(["playback"]);
	});

	it("hears where the beats of music lie, to half of one", () => {
		expect(Math.abs(Number(resultOf("minor")?.beatOffsetSeconds))).toBeLessThan(0.02);
		expect(Math.abs(Number(resultOf("late")?.beatOffsetSeconds) - 0.1)).toBeLessThan(0.02);
	});

	it("hears key and meter", () => {
		expect(resultOf("minor")).toMatchObject({
			keyEstimate: "F#",
			keyMode: "minor",
			keyWithParallel: "F# minor / A major",
			timeSignatureNumerator: 4,
			timeSignatureDenominator: 4,
			tempoMethodsAgreed: true,
		});
		expect(resultOf("waltz")).toMatchObject({
			keyEstimate: "C",
			keyMode: "major",
			timeSignatureNumerator: 3,
			timeSignatureDenominator: 4,
		});
		expect(resultOf("odd bars")).toMatchObject({ timeSignatureNumerator: 7, timeSignatureDenominator: 8 });
		expect(resultOf("even beat")).not.toHaveProperty("timeSignatureNumerator");
	});

	it("counts all stems as their click does", async () => {
		const results = await hear([
			["minor", "master"],
			["half-time click", "click"],
		]);
		expect(results.get("minor")).toMatchObject({
			tempoSource: "click_onset_regression",
			timeSignatureNumerator: 4,
			timeSignatureConfidence: 0.95,
			keyEstimate: "F#",
		});
		expect(Number(results.get("minor")?.tempoBpm)).toBeCloseTo(117.3 / 2, 1);
	});

	it.each([
		["counts for other music", "click", "minor", 117.3, { clickFits: false }],
		["lies beside the music", "moved click", "minor", 117.3, { clickFits: false }],
		["lies beside triplets", "moved slow click", "jig", 64, { clickFits: false }],
		[
			"does so, but changes its tempo with it",
			"moved faster click",
			"faster",
			100,
			{ clickLiesBeside: true },
		],
		[
			"has its beats, as the set's would, before the music",
			"even click",
			"late",
			117.3,
			{ clickLiesBeside: true },
		],
		["stays with the music", "faster click", "faster", 100, {}],
	])("judges a click that %s", async (_, name, music, bpm, told) => {
		const results = await hear([
			[music, "master"],
			[name, "click"],
		]);
		const { clickFits, clickLiesBeside, tempoBpm } = results.get(name) ?? {};
		expect({ clickFits, clickLiesBeside }).toEqual(told);
		expect(tempoBpm === undefined).toBe(clickFits === false);
		expect(Number(results.get(music)?.tempoBpm)).toBeCloseTo(bpm, 1);
	});

	it("hears a song also beside a click of which no two strikes are a beat apart", async () => {
		const [sound = sine(1000)] = click.map((pattern) => pattern.sound);
		const rhythm = [[{ sound, beats: [0, 0.5, 2, 2.5] }], [{ sound, beats: [0] }]];
		save("rhythm.wav", play(new Tape(30), rhythm, { bpm: 160, toBar: 2 }).toWav());
		const results = await hear([
			["minor", "master"],
			["rhythm", "click"],
		]);
		expect(results.get("minor")).toMatchObject({ ok: true, keyEstimate: "F#" });
	});

	it("finds the bars where the music changes", () => {
		expect(barsOf(resultOf("changing"), 2)).toEqual([0, 8, 20, 28]);
		expect(resultOf("changing")).toMatchObject({ sections: [{}, {}, {}, { endSeconds: 76 }] });
		expect(resultOf("minor")?.sections).toEqual([]);
	});

	it("leaves out what cannot be measured", () => {
		expect(Object.keys(resultOf("noise") ?? {})).toEqual(
			expect.not.arrayContaining(["tempoBpm", "keyEstimate", "timeSignatureNumerator"]),
		);
		expect(resultOf("silence")).toEqual({ ok: true, durationSeconds: 5 });
		for (const name of ["broken", "missing", "no floats"]) {
			expect(resultOf(name)).toEqual({ ok: false, error: expect.stringContaining(`${name}.wav`) });
		}
	});

	it("measures loudness like ffmpeg, at every rate", () => {
		const tapes = [22050, 44100, 48000, 96000].map((rate, index) =>
			new Tape(8, rate).add(sine(60 * 4 ** index, 0.3), 0, 5).add(noise(0.01)),
		);
		const paths = tapes.map((tape, index) =>
			save(`tone ${index}.wav`, tape.toWav({ bitDepth: 24, channels: 1 + (index % 2) })),
		);
		const { results } = engine("analyze_audio.py", ["--files", ...paths]);
		for (const path of paths) {
			expect(Math.abs(results[path].integratedLufs - loudnessOf(path))).toBeLessThan(0.1);
			expect(results[path].peakDbfs).toBeCloseTo(20 * Math.log10(0.31), 0);
		}
	});

	it("says so when its libraries are missing", () => {
		const withoutPackages = ["-S"];
		const reply = engine("analyze_audio.py", ["--files", pathOf("click.wav")], withoutPackages);
		expect(reply).toMatchObject({ ok: false, errorCode: "missing_dependencies", results: {} });
	});

	it("leaves no process behind when it is killed", async () => {
		const neverWritten = pathOf("pipe.wav");
		execFileSync("mkfifo", [neverWritten]);
		const program = join(applicationRoot, "scripts/analyze_audio.py");
		const child = spawn("python3", [program, "--files", neverWritten], { stdio: "ignore" });
		const lines = (command: string, ...args: string[]) =>
			spawnSync(command, args, { encoding: "utf8" }).stdout.split("\n").filter(Boolean);
		const workers = () => lines("pgrep", "-P", String(child.pid));
		await expect.poll(workers, { timeout: 120_000 }).toHaveLength(1);
		const [worker = ""] = workers();
		child.kill("SIGKILL");
		const isRunning = () => lines("ps", "-o", "stat=", "-p", worker).some((state) => !state.startsWith("Z"));
		await expect.poll(isRunning, { timeout: 120_000 }).toBe(false);
	});
});

describe("analysis of a song", () => {
	const barSeconds = 5 / 3;
	const roots = [48, 53, 55, 48];
	const bass = roots.map((root) => [{ sound: note(root - 12), beats: [0], lengthBeats: 3 }]);
	const piano = roots.map((root) => [4, 7].map((step) => ({ sound: note(root + step, 0.1), beats: [1, 2] })));
	const shaker = [[{ sound: struck(noise(0.2), 0.02), beats: [0, 1, 2] }]];

	/** Bass, piano and shaker enter together or take turns: none of them knows all bars, notes and changes. */
	const parts: [name: string, role: string, bars: Pattern[][], ...fromTo: [number, number][]][] = [
		["bass", "Bass", bass, [0, 20], [28, 36]],
		["piano", "Keys", piano, [8, 28]],
		["shaker", "Drums", shaker, [8, 36]],
	];
	const stems = parts.map(([name, role]) => [name, role] as const);

	beforeAll(() => {
		const paths = parts.map(([name, , bars, ...turns], index) => {
			const tape = new Tape(36 * barSeconds);
			for (const [fromBar, toBar] of turns) play(tape, bars, { bpm: 108, beatsPerBar: 3, fromBar, toBar });
			return save(`${name}.wav`, tape.toWav({ channels: 1 + (index % 2) }));
		});
		const mix = engine("mix_stems.py", ["--stems", ...paths, "--output", pathOf("full mix.wav")]);
		expect(mix.limiter_engaged).toBe(false);
	});

	it("takes no hum of a quiet stem for its first note, as the others are louder", async () => {
		const guitar = new Tape(20).add(sine(50, 0.003), 0, 20).add(sine(440, 0.1), 4, 20);
		save("guitar.wav", guitar.toWav());
		save("drums.wav", play(new Tape(20), [rockBeat], { bpm: 120, fromBar: 4 }).toWav());
		const results = await hear([
			["guitar", "Guitar"],
			["drums", "Drums"],
		]);
		const begins = Array.from(results.values(), ({ firstSoundSeconds }) =>
			Number(firstSoundSeconds).toFixed(1),
		);
		expect(begins).toEqual(["4.0", "8.0"]);
	});

	it("gives every stem the song's key, its bars, and those where others enter and leave", async () => {
		for (const result of (await hear(stems)).values()) {
			expect(result).toMatchObject({ keyEstimate: "C", keyMode: "major" });
			const { tempoBpm, timeSignatureNumerator } = result;
			expect((60 / Number(tempoBpm)) * Number(timeSignatureNumerator)).toBeCloseTo(barSeconds, 2);
			expect(barsOf(result, barSeconds)).toEqual([0, 8, 20, 28]);
		}
	});

	it("counts a stem that rushes for a moment as all of them do", async () => {
		const fill = play(new Tape(16), [rockBeat], { bpm: 112.4 }).samples;
		save("drums.wav", play(new Tape(60), [rockBeat], { bpm: 112 }).toWav());
		save("fill.wav", new Tape(60).lay(fill, 60 / 7).toWav());
		for (const { tempoBpm } of (await hear(["drums", "fill"].map((name) => [name, "Drums"]))).values()) {
			expect(Number(tempoBpm)).toBeCloseTo(112, 1);
		}
	});

	it("measures what sounds together, without the full mix beside it", async () => {
		const expected = loudnessOf(pathOf("full mix.wav"));
		const results = await hear([...stems, ["full mix", "Full Mix"]]);
		const loudness = (name: string) => Number(results.get(name)?.songIntegratedLufs);
		for (const [name] of stems) expect(Math.abs(loudness(name) - expected)).toBeLessThan(0.3);
		expect(loudness("full mix")).toBeGreaterThan(expected + 2);
	});
});
