import { groupBy } from "../../core/groupBy.ts";
import { createStemModel, type StemModel } from "../../core/project/stemModel.ts";
import { AUDIO_FILE_EXTENSIONS, extOf, isPlayable, normalizeText } from "../../core/text.ts";
import { hasTitle, labelOf, readStemName, readStemOfSong, roleOfStem } from "../roles/stemNames.ts";
import {
	classifyStemRole,
	isGuessed,
	isWholeSong,
	MAIN_ALONE,
	type StemRoleClassification,
	TITLE_ALONE,
} from "../roles/stemRoleClassifier.ts";
import { holdsClick, readWords } from "./nameWords.ts";
import { fileNameOf, findSongFolders, withoutExtension } from "./songFolders.ts";
import { namesInstrument } from "./stemLabels.ts";

const OTHER_VOICES = ["sopran", "soprane", "tenor", "tenore"];
/** The best first, and last those that the set cannot play. */
const FORMATS = [...AUDIO_FILE_EXTENSIONS.filter(isPlayable), ...AUDIO_FILE_EXTENSIONS];

export interface NamedStem extends StemModel {
	/** Whether its name, or that of its folder, speaks of a click besides the music. */
	holdsClick: boolean;
}

/** A stem of a song in the setlist. */
interface KnownStem {
	fileName: string;
	path: string;
	role: string;
	/** Neither the name nor the user tells the role. */
	isRoleGuessed?: boolean;
}

/** Gives files that are added to a song the roles that they would have if they had come with its others. */
export function nameAddedStems(
	paths: readonly string[],
	{ name: title, stems }: { name: string; stems: readonly Omit<KnownStem, "path">[] },
): KnownStem[] {
	const describe = (filePath: string, role: StemRoleClassification, folder = ""): NamedStem => {
		const originalFileName = fileNameOf(filePath);
		const names = { filePath, originalFileName, songName: title, detectedRole: role.role };
		const clicking = isWholeSong(role) ? [originalFileName, folder] : [originalFileName];
		return {
			...createStemModel({ ...role, ...names }),
			holdsClick: clicking.some((name) => holdsClick(readWords(name))),
		};
	};
	const present = stems.map(({ fileName, role, isRoleGuessed }) =>
		describe(fileName, { ...classifyStemRole(role), role, confidence: isRoleGuessed ? "medium" : "high" }),
	);
	const folders = findSongFolders(paths, []);
	const added = paths.map((path, index) => {
		const folder = folders[index]?.sortedBy;
		return describe(path, roleOfStem(readStemOfSong(fileNameOf(path), title), title, folder), folder);
	});
	settleRoles([...present, ...added], title);
	return added.map((stem) => ({
		fileName: stem.originalFileName,
		path: stem.filePath,
		role: stem.detectedRole,
		isRoleGuessed: isGuessed(stem),
	}));
}

/** Decides what only the stems of a song together tell. */
export function settleRoles(stems: readonly NamedStem[], title: string): void {
	leaveOutClicks(stems);
	ignoreCopies(stems);
	nameMainMix(stems);
	nameAltos(stems, title);
	nameWholeSong(stems, title);
}

/** "Home mit Klick" is the song, unless that or its stems lie there without. */
function leaveOutClicks(stems: readonly NamedStem[]): void {
	const { role, technicalRole, stemCategory, confidenceReason } = classifyStemRole("Click");
	const music = stems.filter((stem) => stem.stemCategory !== "technical");
	const isOnlyMusic = music.every(({ holdsClick }) => holdsClick);
	for (const stem of isOnlyMusic ? [] : music.filter(({ holdsClick }) => holdsClick)) {
		setRole(stem, role);
		Object.assign(stem, { technicalRole, stemCategory, confidenceReason, itemKind: "technical_stem" });
	}
}

/** "Home.mp3" beside "Home.wav" is the same once more, and would sound as loud. */
function ignoreCopies(stems: readonly NamedStem[]): void {
	const whole = stems.filter(({ analysisStatus }) => analysisStatus !== "failed");
	// "Drums/Home.wav" and "Vocals/Home.mp3" are two stems.
	const nameOf = ({ originalFileName, detectedRole }: StemModel) =>
		`${detectedRole} ${withoutExtension(originalFileName).toLowerCase()}`;
	const rankOf = ({ filePath }: StemModel) => FORMATS.indexOf(extOf(filePath));
	for (const alike of groupBy(whole, nameOf).values()) {
		const best = Math.min(...alike.map(rankOf));
		for (const stem of alike.filter((copy) => rankOf(copy) > best)) stem.reviewStatus = "ignored";
	}
}

/**
 * Live calls the whole mix of "Home" "Home Main". It may be the lead vocal if there is no other, and no band, or if it is
 * called nothing but "Main" beside its choir.
 */
function nameMainMix(stems: readonly StemModel[]): void {
	const voices = stems.filter((stem) => stem.detectedRole === "Main Vocals");
	const mains = voices.filter((stem) => stem.confidenceReason === MAIN_ALONE);
	const roles = new Set(stems.map((stem) => stem.detectedRole));
	const isAlone = ({ originalFileName }: StemModel) => /^main$/i.test(withoutExtension(originalFileName));
	const isOfChoir = roles.has("Backing Vocals") && mains.every(isAlone);
	if (mains.length === voices.length && (!isBand(roles) || isOfChoir)) return;
	for (const stem of mains) setRole(stem, "Master");
}

/** "Alt" is a voice beside "Tenor", else another take. */
function nameAltos(stems: readonly StemModel[], title: string): void {
	const labels = stems.map(({ originalFileName }) => labelOf(readStemOfSong(originalFileName, title)));
	if (!labels.some((label) => OTHER_VOICES.includes(label))) return;
	for (const stem of stems.filter((_, index) => labels[index] === "alt")) setRole(stem, "Backing Vocals");
}

/**
 * Beside its playback, or beside drums, bass and more, "Home.wav" is the song itself. Beside less, it may be what the
 * others lack.
 */
function nameWholeSong(stems: readonly StemModel[], title: string): void {
	const known = stems.filter(({ confidence }) => confidence === "high");
	const roles = new Set(known.map((stem) => stem.detectedRole));
	const hasPlayback = known.some((stem) => isPlayback(stem.detectedRole, stem.originalFileName));
	if (!hasPlayback && !isBand(roles)) return;
	const isSong = ({ confidenceReason, songName }: StemModel) =>
		confidenceReason === TITLE_ALONE && normalizeText(songName) === normalizeText(title);
	const titled = stems.filter(({ originalFileName }) => hasTitle(readStemOfSong(originalFileName, title)));
	// "Ann Ode - Home" beside "Drums" and "Bass", but neither "Home Whale" nor "Whale Home" beside "Drums Home"
	const endsWithTitle = ({ originalFileName }: StemModel) =>
		normalizeText(withoutExtension(originalFileName)).endsWith(normalizeText(title));
	const isRecord = (stem: StemModel) =>
		titled.length === 1 && titled.includes(stem) && isGuessed(stem) && endsWithTitle(stem);
	for (const stem of stems.filter((each) => isSong(each) || isRecord(each))) {
		// In the song "Piano" it is the piano.
		const isStem = namesInstrument(readStemName(stem.originalFileName));
		setRole(stem, isStem ? classifyStemRole(stem.originalFileName).role : "Master");
	}
}

function setRole(stem: StemModel, role: string): void {
	Object.assign(stem, { detectedRole: role, assignedStemSlot: role, confidence: "high" });
}

export function isBand(roles: ReadonlySet<string>): boolean {
	return roles.has("Drums") && roles.has("Bass") && roles.size > 2;
}

/** "Home Instrumental" is the whole band in one file, whatever else counts as instrument. */
export function isPlayback(role: string, fileName: string): boolean {
	return role === "Backing Track" || (role === "MidHighs" && /instrumental/i.test(fileName));
}
