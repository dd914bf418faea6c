import { groupBy } from "../../core/groupBy.ts";
import { makeId } from "../../core/ids.ts";
import { nameAddedStems } from "../../import/songs/rolesInSong.ts";
import { applyStemMeasurement } from "../../planning/setlist/analysedSong.ts";
import { applyAutoMixToSongStems } from "../../planning/setlist/automaticMix.ts";
import {
	changeStems,
	type SetlistSong,
	type SetlistStem,
	secondsInFile,
} from "../../planning/setlist/setlistSong.ts";
import { addToMix, silentStems } from "../../planning/setlist/songMix.ts";
import { engineRequestFor, musicStems } from "../../planning/setlist/songsToAnalyse.ts";
import { gigLoom } from "../bridge.ts";
import { hideNotice, showNotice } from "../notices.ts";
import { nameSome } from "../setlist/silentFiles.ts";
import { whileReading } from "../setlist/stemImport.ts";
import { state } from "../store.ts";
import { type TextKey, t } from "../texts/texts.ts";
import { changeHeardStems, editSong, mutateSong } from "./songCommands.ts";

/** The user may be at another song before the files are read and measured. */
export async function addStems(song: SetlistSong): Promise<void> {
	const chosen = (await gigLoom.selectFiles?.()) ?? [];
	// Whoever chooses a whole folder means what is new in it. Played twice, a stem is 6 dB louder.
	const paths = chosen.filter((path) => song.stems.every((stem) => stem.path !== path));
	if (paths.length === 0) return;
	// It tells what an import before has left out, and may now be there.
	hideNotice();
	const stems = await whileReading(() => describeFiles(paths, song));
	editSong(song.id, (now) => {
		const isAdded = musicStems(now.stems).length > 0;
		const added = stems.map((stem) => ({ ...stem, isAdded }));
		const silentBefore = silentStems(now);
		changeHeardStems(now, () => {
			const replaced = addToMix(now, added);
			const silent = [...silentStems(now)].filter((stem) => !silentBefore.has(stem));
			tellOfSilence(silent, replaced);
		});
	});
	await analyzeAddedStems(song.id, stems);
}

function tellOfSilence(silent: readonly SetlistStem[], replaced: readonly SetlistStem[]): void {
	const reasonOf = (stem: SetlistStem): TextKey => {
		if (!stem.muted) return "import.muted";
		return replaced.includes(stem) ? "import.old" : "stems.mutedAgain";
	};
	const reasons = Array.from(groupBy(silent, reasonOf), ([reason, stems]) =>
		t(reason, { names: nameSome(stems.map(({ fileName }) => fileName)) }),
	);
	if (reasons.length > 0) showNotice("info", t("import.silent"), reasons.join(" "));
}

async function describeFiles(paths: string[], song: SetlistSong): Promise<SetlistStem[]> {
	const answer = (await gigLoom.analyzeAudioFiles?.({ paths }).catch(warn)) ?? [];
	const files = new Map(answer.map((file) => [file.path, file]));
	return nameAddedStems(paths, song).map((stem) => {
		const file = files.get(stem.path);
		const { sampleRate, bitDepth, channels, fileSizeBytes } = file ?? {};
		// As a stem, the click that came with the song is still the file that was heard.
		const heardClick = stem.path === song.ownClick?.path ? song.ownClick : null;
		return {
			id: makeId("stem"),
			...stem,
			sampleRate,
			bitDepth,
			channels,
			durationSeconds: file && secondsInFile(file),
			fileSizeBytes: fileSizeBytes ?? undefined,
			fileModifiedMs: heardClick?.fileModifiedMs,
			audioAnalysis: heardClick?.audioAnalysis,
			volumeDb: 0,
		};
	});
}

/** Without loudness the automatic mix stays as it is. */
async function analyzeAddedStems(songId: string, stems: SetlistStem[]): Promise<void> {
	const heard = musicStems(stems);
	if (heard.length === 0) return;
	const request = { ...engineRequestFor(heard), projectPath: state.project.path };
	const answer = await gigLoom.runAudioEngine?.(request).catch(warn);
	if (!answer?.ok || !answer.results) {
		warn(answer?.errorCode ?? "unknown");
		return;
	}
	const results = new Map(Object.entries(answer.results));
	mutateSong(songId, (song) => {
		changeStems(song, () => {
			for (const stem of song.stems.filter(({ id }) => stems.some((added) => added.id === id))) {
				const result = results.get(stem.path);
				if (result && result.ok !== false) applyStemMeasurement(stem, result);
			}
		});
		applyAutoMixToSongStems(song);
	});
}

function warn(reason: unknown): void {
	console.warn("[GigLoom] The added stems could not be measured:", reason);
}
