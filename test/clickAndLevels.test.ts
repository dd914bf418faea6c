import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { DEFAULT_SETTINGS } from "../src/core/appSettings.ts";
import { wordMessage } from "../src/core/messages.ts";
import { readAlsXml } from "../src/live-set/setFile.ts";
import { collectTopLevelTracks, findTrackByName } from "../src/live-set/tracks.ts";
import { planLoudness } from "../src/main/requests/exportRequest.ts";
import { computeStatus } from "../src/page/export/exportStatus.ts";
import { loudnessSourcesBySongId } from "../src/planning/setlist/exportModel.ts";
import type { SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { analyseSong, exportShow, importFolder } from "../tools/show/show.ts";
import { click, noise, play, Tape } from "./makeAudio.ts";
import { readShow } from "./readShow.ts";
import { readAutomation } from "./setAutomation.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const SECONDS = 32;
const BPM = 120;

const newTape = () => new Tape(SECONDS, 8000);
const clicks = (bars: number) => play(newTape(), [click], { bpm: BPM, toBar: bars });

/** A song at -30 LUFS whose own click falls silent in the middle, and one at -9 LUFS whose files begin too early. */
async function makeSongs(folder: string): Promise<SetlistSong[]> {
	const write = (name: string, tape: Tape) => writeFileSync(join(folder, name), tape.toWav({ bitDepth: 24 }));
	for (const [song, level] of [
		["1 Whisper", 0.0211],
		["2 Shout", 0.2386],
	] as const) {
		mkdirSync(join(folder, song), { recursive: true });
		for (const stem of ["Drums", "Lead Vocals"]) write(`${song}/${stem}.wav`, newTape().add(noise(level)));
	}
	write("2 Shout/Click.wav", newTape().lay(clicks(15).samples, 0.25));
	const songs = importFolder(folder);
	const path = join(folder, "Own Click.wav");
	write("Own Click.wav", clicks(8));
	songs[0]?.stems.push({ id: "own", fileName: "Own Click.wav", role: "Click", path });
	for (const song of songs) {
		expect(await analyseSong(song)).toBeNull();
		for (const stem of song.stems) {
			Object.assign(stem, { volumeDb: stem.role === "Drums" ? -8 : 0, volumeDbSource: "manual" });
		}
	}
	return songs;
}

test("the user is told of clicks that leave the band alone, and equal loudness leaves mixes and clicks alone", async () => {
	const folder = temporaryFolder(onTestFinished);
	const songs = await makeSongs(join(folder, "Stems"));
	const { items } = computeStatus({ songs, analysisMode: "auto", routingConfig: null });
	const settings = { ...DEFAULT_SETTINGS, loudnessNormalize: true, loudnessTargetLufs: -18 };
	const { targetAlsPath, warnings } = exportShow({
		parentFolder: folder,
		name: "Tour",
		songs,
		useAudioEngine: true,
		loudnessGainsBySongId: planLoudness(settings, loudnessSourcesBySongId(songs)),
	});
	const alsPath = targetAlsPath ?? expect.fail("no set");

	const beforeExport = items.slice(1);
	expect(beforeExport).toEqual([
		expect.stringContaining("Song “Whisper”: The click “Own Click.wav” ends at 0:16"),
		expect.stringContaining("Song “Shout”: The generated click plays beside the music"),
	]);
	expect(warnings.map((message) => wordMessage(message, "en"))).toEqual([
		'Too quiet for the common loudness: "Whisper". Export the stems louder, or lower the target.',
		...beforeExport,
	]);

	expect(readShow(alsPath)).toMatchObject({
		"Click Audio": ["8–72 Own Click"],
		CLICK: ["140–204 CLICK — Shout: 64"],
	});
	const tracks = collectTopLevelTracks(readAlsXml(alsPath));
	const levelsOf = (lane: string) =>
		readAutomation(findTrackByName(tracks, lane)?.xml ?? "", "Volume")?.map((step) => {
			const [beat, gain] = step.split(":").map(Number);
			return `${beat}: ${(20 * Math.log10(gain ?? 0)).toFixed(1)} dB`;
		});
	// +6 and -9 dB, where +12 would be needed and the fader of the vocals ends.
	expect(levelsOf("LV 1")?.slice(1)).toEqual(["140: 6.0 dB", "140: -9.0 dB"]);
	expect(levelsOf("Drums 1")?.slice(1)).toEqual(["140: -2.0 dB", "140: -17.0 dB"]);
	expect(levelsOf("Click Audio")).toBeUndefined();
});
