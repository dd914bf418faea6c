// Makes the Live set of a show from a folder of stems, without the application's window.
import { resolve } from "node:path";
import { parseArgs } from "node:util";
import { errorMessage } from "../src/core/errorMessage.ts";
import { messageOfError, wordMessage, wordNotes } from "../src/core/messages.ts";
import { fmtDuration } from "../src/page/helpers/durations.ts";
import { describeSilentFiles, findPackedArchives } from "../src/page/setlist/silentFiles.ts";
import type { SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { analyseSong, exportShow, importStems, readFileNames } from "./show/show.ts";
import { endProgress, showProgress } from "./show/terminal.ts";

const USAGE = `npm run build-show -- STEMS_FOLDER --out PARENT_FOLDER --name "Show name"
    --able-set     with the locators that AbleSet reads
    --live-11      for Live 11
    --no-engine    tempo and key come from file names; nothing is analysed`;

const STEPS = new Map([
	["prepare", "Making the project folder"],
	["stems", "Copying the stems"],
	["template", "Preparing the template"],
	["analysis", "Analysing songs"],
	["structure_clean", "Making the tracks"],
	["locators", "Placing locators"],
	["audio_clips", "Placing stems"],
	["ltc_timecode", "Making timecode"],
	["midi_clips", "Placing sections"],
	["automation", "Writing tempos and faders"],
	["cue_click", "Adding click and cues"],
	["live11_downgrade", "Converting to Live 11"],
	["finalize", "Done"],
]);

try {
	await buildShow(readArguments());
} catch (error) {
	endProgress();
	console.error(wordMessage(messageOfError(errorMessage(error)), "en"));
	process.exitCode = 1;
}

type Arguments = ReturnType<typeof readArguments>;

function readArguments() {
	const { positionals, values } = parseArgs({
		allowPositionals: true,
		options: {
			out: { type: "string" },
			name: { type: "string" },
			"able-set": { type: "boolean", default: false },
			"live-11": { type: "boolean", default: false },
			"no-engine": { type: "boolean", default: false },
		},
	});
	const [stemsFolder] = positionals;
	const { out, name } = values;
	if (!stemsFolder || !out || !name) throw new Error(USAGE);
	// npm runs its scripts in the project's folder.
	const at = (path: string) => resolve(process.env.INIT_CWD ?? "", path);
	return {
		stemsFolder: at(stemsFolder),
		parentFolder: at(out),
		name,
		settings: {
			ableSet: values["able-set"],
			abletonVersion: values["live-11"] ? "Live 11" : "Live 12",
		},
		useAudioEngine: !values["no-engine"],
	};
}

async function buildShow({ stemsFolder, ...show }: Arguments): Promise<void> {
	const music = importStems(stemsFolder);
	const { songs } = music;
	if (songs.length === 0) {
		throw new Error([`There are no stems in ${stemsFolder}.`, ...describeLeftOut(music)].join("\n"));
	}
	const problems = show.useAudioEngine ? await analyseSongs(songs) : [];
	if (!show.useAudioEngine) songs.forEach(readFileNames);
	for (const song of songs) console.log(describeSong(song));

	const result = exportShow({
		...show,
		songs,
		onProgress: ({ stage, percent }) => showProgress(STEPS.get(stage) ?? stage, percent),
	});
	endProgress();
	const notes = wordNotes([...result.blockers, ...result.warnings], "en");
	for (const note of [...describeLeftOut(music), ...problems, ...notes]) console.warn(note);
	const { projectFileBackup } = result;
	if (projectFileBackup) console.log(`The project as it was before lies in ${projectFileBackup}`);
	if (result.buildStatus !== "generated_with_real_als") throw new Error("No set was made.");
	console.log(result.targetAlsPath);
}

/** The analysis can give a song the click that the import had left out. */
function describeLeftOut({ entries, imported, songs }: ReturnType<typeof importStems>): string[] {
	const played = new Set(songs.flatMap((song) => song.stems.map(({ path }) => path)));
	const stems = imported.stems.filter(
		({ technicalRole, filePath }) => !technicalRole || !played.has(filePath),
	);
	// The export itself tells which full mixes are muted.
	const notTaken = { broken: [], lost: [], packed: findPackedArchives(entries) };
	const muted = songs.map((song) => ({ ...song, stems: song.stems.filter((stem) => stem.muted) }));
	const silent = describeSilentFiles({ ...imported, stems }, muted, notTaken);
	return silent.files.length > 0 ? [[silent.message, ...silent.files].join("\n    ")] : [];
}

async function analyseSongs(songs: readonly SetlistSong[]): Promise<string[]> {
	const problems: string[] = [];
	for (const [index, song] of songs.entries()) {
		showProgress(`Analysing "${song.name}"`, Math.floor((100 * index) / songs.length));
		const problem = await analyseSong(song);
		if (problem) problems.push(`"${song.name}" was not analysed: ${problem}`);
	}
	endProgress();
	return problems;
}

function describeSong({ name, stems, bpm, key, timeSignature, durationSeconds }: SetlistSong): string {
	const tempo = bpm ? `${bpm} BPM` : "tempo unknown";
	return [name, fmtDuration(durationSeconds), `${stems.length} stems`, tempo, timeSignature, key].join("  ");
}
