import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { acidChunk, wavFile } from "../../../test/audioFiles.ts";
import { assignStem } from "../../../test/stemAssignments.ts";
import { projectOf } from "../../../test/stemRows.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { createSongModel, type StemAssignment } from "../../core/project/songModel.ts";
import { analyzeStemsDeep } from "./stemDeepAnalyzer.ts";

const folder = temporaryFolder(afterAll);

function stem(fileName: string, values: Partial<StemAssignment> = {}): StemAssignment {
	return assignStem(join(folder, fileName), { id: fileName, ...values });
}

test("every WAV and AIFF stem gets a row from its file, and every other one is named as skipped", () => {
	const second = Buffer.alloc(48000 * 2);
	for (let frame = 4800; frame < 24000; frame += 1)
		second.writeInt16LE(frame % 2 ? 16384 : -16384, frame * 2);
	const data = wavFile({ data: second, afterData: [acidChunk({ bpm: 90, beats: 2 })] });
	writeFileSync(join(folder, "Kick.wav"), data);
	const songs = [
		createSongModel({
			id: "night",
			name: "Night Drive",
			bpm: 90,
			stemAssignments: [
				stem("Bass.flac"),
				stem("Kick.wav", { volumeDb: -3, volumeDbSource: "manual" }),
				stem("Gone 128 BPM.aif", { muted: true }),
			],
		}),
		createSongModel({ id: "home", name: "Home", stemAssignments: [stem("Home.mp3")] }),
	];
	const analysis = analyzeStemsDeep(projectOf(songs));

	expect(analysis.skippedStems).toEqual([
		{ stemId: "Bass.flac", songId: "night", songName: "Night Drive", fileName: "Bass.flac" },
		{ stemId: "Home.mp3", songId: "home", songName: "Home", fileName: "Home.mp3" },
	]);
	const [kick, gone] = analysis.stems;
	expect(analysis.stemCount).toBe(2);
	expect(kick).toMatchObject({
		songId: "night",
		role: "drums",
		groupTarget: "DRUMS",
		durationSeconds: 1,
		durationBeats: 1.5,
		metadataBpm: 90,
		volumeDb: -3,
		volumeDbSource: "manual",
		loudness: { peakDb: -6.021, source: "computed_basic" },
		silence: { leadingSilenceMs: 100, trailingSilenceMs: 500, lastAudioMs: 500 },
		quality: { isReadable: true },
	});
	expect(gone).toMatchObject({
		stemId: "Gone 128 BPM.aif",
		durationSeconds: null,
		durationBeats: null,
		muted: true,
		loudness: { source: "unavailable" },
		quality: { isReadable: false, hasDigitalSilence: true },
	});
});

test("a full mix is silent beside the instruments that reached the show, until somebody sets its mute", () => {
	const data = wavFile({ data: Buffer.alloc(48000) });
	for (const name of ["Mix.wav", "Bass.wav", "Vox.wav"]) writeFileSync(join(folder, name), data);
	const isMixMuted = (others: StemAssignment[], muted: boolean | null = null) => {
		const mix = stem("Mix.wav", { assignedStemSlot: "Full Mix", muted });
		const song = createSongModel({ id: "home", name: "Home", stemAssignments: [mix, ...others] });
		return analyzeStemsDeep(projectOf([song])).stems[0]?.muted;
	};
	const bass = stem("Bass.wav", { assignedStemSlot: "Bass" });
	const packed = stem("Bass.m4a", { assignedStemSlot: "Bass" });
	const voice = stem("Vox.wav", { assignedStemSlot: "Main Vocals" });
	expect([[bass, voice], [voice], [packed], []].map((others) => isMixMuted(others))).toEqual([
		true,
		false,
		false,
		false,
	]);
	expect([isMixMuted([bass], false), isMixMuted([voice], true)]).toEqual([false, true]);
});
