import type { StemRole } from "../analysis/stems/stemRoles.ts";
import { isReferenceRole } from "../analysis/stems/stemTempoOrder.ts";
import { type Message, tell } from "../core/messages.ts";
import type { StemMeasurement } from "../core/project/songModel.ts";
import { meterBeatsForSong } from "../core/sections/sectionGrid.ts";
import { formatDurationMSS } from "../live-set/ableSetNotation.ts";

interface SongWithClick {
	title: string;
	bpm: number;
	meter: string;
	/** Whether the set makes a click, unless the song brings one. */
	clickOn: boolean;
	/** How far the beats of the band's click lie after the song's; null where none was heard. */
	clickOffsetSeconds: number | null;
}

interface StemOfSong {
	fileName: string;
	role: StemRole;
	muted: boolean;
	/** Of its last sound; 0 where that is not known. */
	endSeconds: number;
	/** What the engine measured in it, if anything. */
	audioAnalysis?: Pick<StemMeasurement, "clickOnOneSide">;
}

/** Many clicks end on purpose, before a free ending. */
const USUAL_END_BARS = 4;
const AUDIBLE_OFFSET_SECONDS = 0.03;

/** Where the click leaves the band alone or plays beside the music, and where others hear one, too. */
export function findClickFaults(song: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	return [...findClickForAll(song, stems), ...findClickOfBandFaults(song, stems)];
}

/** Playbacks for small shows have the click on one side and the music on the other. */
function findClickForAll({ title }: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	return stems
		.filter(({ muted, audioAnalysis }) => !muted && audioAnalysis?.clickOnOneSide)
		.map(({ fileName: file }) => tell("click_on_one_side", { song: title, file }));
}

function findClickOfBandFaults(song: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	const { title, bpm, meter, clickOn, clickOffsetSeconds } = song;
	const beatSeconds = 60 / bpm;
	const sounding = stems.filter(({ muted }) => !muted);
	const ownClick = sounding.find(({ role }) => role === "click");
	if (ownClick) {
		const { fileName: file, endSeconds } = ownClick;
		const music = sounding.filter(({ role }) => !isReferenceRole(role));
		const missingSeconds = Math.max(...music.map((stem) => stem.endSeconds)) - endSeconds;
		const isEarly =
			endSeconds > 0 && missingSeconds > USUAL_END_BARS * meterBeatsForSong({ meter }) * beatSeconds;
		if (!isEarly) return [];
		const time = formatDurationMSS(endSeconds) ?? "";
		return [tell(clickOn ? "click_ends_early" : "only_click_ends_early", { song: title, file, time })];
	}
	// A click may count only every second beat of the song.
	const beats = (clickOffsetSeconds ?? 0) / beatSeconds;
	const isBeside = Math.abs(beats - Math.round(beats)) * beatSeconds > AUDIBLE_OFFSET_SECONDS;
	return clickOn && isBeside ? [tell("click_beside_music", { song: title })] : [];
}
