import { type Message, tell, wordNotes } from "../../core/messages.ts";
import { findClickFaultsOfSong } from "../../planning/setlist/clickOfSong.ts";
import { mayNoLongerFit } from "../../planning/setlist/setByHand.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { analysisIsOutdated } from "../../planning/setlist/songsToAnalyse.ts";
import { findStemsLeftOut } from "../../planning/setlist/stemsLeftOut.ts";
import { hasRoomForTimecode } from "../../writers/timecode/canonicalSlotPlan.ts";
import { routingRows } from "../project/routing.ts";
import type { PageState } from "../store.ts";
import { getLang, t } from "../texts/texts.ts";

/** "red": an export is impossible. There is no green: the settings are always worth a look. */
export interface ExportStatus {
	level: "red" | "yellow";
	label: string;
	items: string[];
}

type StatusFields = Pick<PageState, "songs" | "analysisMode" | "routingConfig" | "missingStems">;

export function computeStatus(fields: StatusFields): ExportStatus {
	const { songs, analysisMode, routingConfig, missingStems } = fields;
	if (songs.length === 0) return impossible(t("status.addSongs"));
	if (!analysisMode) return impossible(t("status.chooseMode"));
	if (routingConfig && routingRows(routingConfig).length < 2) return impossible(t("status.minRoutings"));
	const incomplete = songs.filter((song) => missingValues(song).length > 0);
	if (incomplete.length > 0) {
		return impossible(
			...incomplete.flatMap((song) => [
				t("status.songMissing", { name: song.name, missing: missingValues(song).join(" & ") }),
				...wordNotes(findFaults(song), getLang()),
			]),
		);
	}
	const isDayFull = routingConfig?.ltcConfig.enabled !== false && !hasRoomForTimecode(songs.length);
	const notes = [
		...(isDayFull ? [tell("timecode_day_full")] : []),
		...songs.flatMap((song) => [...nameMissingFiles(song, missingStems), ...findFaults(song)]),
	];
	return {
		level: "yellow",
		label: t("status.exportWithHints"),
		items: [t("status.checkSettings"), ...explainOutdatedSongs(songs), ...wordNotes(notes, getLang())],
	};
}

/** The set gets their new audio, with the tempo and the sections of the old. */
export function explainOutdatedSongs(songs: readonly SetlistSong[]): string[] {
	const names = songs.filter(analysisIsOutdated).map(({ name }) => name);
	const values = { songs: names.join(", "), action: t("sidebar.analyzeNew") };
	return [
		...(names.length > 0 ? [t("status.outdated", values)] : []),
		...doubtsAboutHandSet(songs).map(({ text }) => text),
	];
}

export function doubtsAboutHandSet(songs: readonly SetlistSong[]) {
	return (["tempo", "sections"] as const).flatMap((what) => {
		const affected = songs.filter((song) => mayNoLongerFit(song, what));
		const values = { songs: affected.map(({ name }) => name).join(", ") };
		return affected.length > 0 ? [{ what, affected, text: t(`status.byHand.${what}`, values) }] : [];
	});
}

function nameMissingFiles({ name, stems }: SetlistSong, missing: PageState["missingStems"]): Message[] {
	const files = stems.filter(({ path }) => missing.has(path));
	return files.map(({ fileName: file }) => tell("source_missing", { song: name, file }));
}

/** The status is drawn after every key, and reading the names of a whole show takes longer than that. */
const knownFaults = new WeakMap<SetlistSong, { facts: string; messages: Message[] }>();

/** What the notes after the export would say, too. */
function findFaults(song: SetlistSong): Message[] {
	const { name, stems, bpm, timeSignature, durationSeconds, click, clickOffsetSeconds } = song;
	const ofStems = stems.map((stem) => {
		const { fileName, path, role, isRoleGuessed, muted, audioAnalysis } = stem;
		return [
			fileName,
			path,
			role,
			isRoleGuessed,
			muted,
			stem.durationSeconds,
			audioAnalysis?.lastSoundSeconds,
			audioAnalysis?.clickOnOneSide,
		];
	});
	const ofSong = [name, bpm, timeSignature, durationSeconds, click?.enabled, clickOffsetSeconds];
	const facts = JSON.stringify([ofSong, ofStems]);
	const known = knownFaults.get(song);
	if (known?.facts === facts) return known.messages;
	const messages = [...findStemsLeftOut(song), ...findClickFaultsOfSong(song)];
	knownFaults.set(song, { facts, messages });
	return messages;
}

/** What a song needs before it can have its place in the show, by name. */
function missingValues({ bpm, durationSeconds }: SetlistSong): string[] {
	return [
		...((bpm ?? 0) > 0 ? [] : [t("status.missing.bpm")]),
		...(durationSeconds > 0 ? [] : [t("status.missing.dur")]),
	];
}

function impossible(...items: string[]): ExportStatus {
	return { level: "red", label: t("status.exportImpossible"), items };
}
