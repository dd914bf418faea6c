/*
 * Inspects the text of a set after a stage has edited it and returns findings instead of throwing.
 * One check scans the whole text for malformed numbers; the other two work on the split tracks and
 * recognise written clips by their escaped audio path. Of these, one looks for clashes between
 * clips, the other counts what really lies in the arrangement. The checks keep no state between
 * calls, so their order is free.
 */
import { hasNamedScale } from "../live-set/live11.ts";
import type { SetText } from "../live-set/openSets.ts";
import {
	collectTagValueInts,
	countTag,
	escapeXmlAttr,
	findTagBlock,
	findTagBlocks,
	lineFromIndex,
	readAttrInt,
	readAttrValue,
} from "../live-set/tagBlocks.ts";
import { parseTrackId, readTrackGroupId, type TrackEntry } from "../live-set/tracks.ts";
import { findLocatorList } from "./arrangementLocators.ts";
import type { ClipFileRef } from "./report/audioClipReport.ts";
import type {
	ClipGraphFindings,
	InvalidNumber,
	NumberFieldIssues,
	VisiblePlacement,
} from "./report/setCheckReport.ts";

type WrittenClip = Pick<ClipFileRef, "filePath">;

/** The elements whose value must be a plain number, in the order in which they are reported. */
const NUMBER_FIELDS: ReadonlyMap<string, InvalidNumber["mode"]> = new Map([
	["Id", "int"],
	["PointeeId", "int"],
	["LomId", "int"],
	["TrackId", "int"],
	["CurrentStart", "float"],
	["CurrentEnd", "float"],
	["LoopStart", "float"],
	["LoopEnd", "float"],
	["Time", "float"],
	["Duration", "float"],
	["RelativePathType", "int"],
	["Type", "int"],
	["OriginalFileSize", "int"],
	["OriginalCrc", "int"],
	["LastModDate", "int"],
	["SampleUsageHint", "int"],
	["TakeId", "int"],
	["Root", "int"],
]);
/**
 * A Map keeps its insertion order, so rearranging the entries above rearranges the report.
 */
const FIELD_ORDER = [...NUMBER_FIELDS.keys()];

/** Match only what is wrong: a set holds hundreds of thousands of numbers. */
const INVALID_NUMBERS = [invalidNumbers("int", "-?\\d+"), invalidNumbers("float", "-?\\d+(?:\\.\\d+)?")];

/**
 * Without the g flag on purpose: test() on a global pattern would remember its position and could
 * miss a marker in the next clip.
 */
const PLACEHOLDER = /MOCK_|PLACEHOLDER|__ID__/i;
/** What these hold is the user's: a song may be called "Placeholder". */
const USER_TEXT = /<(?:Name|Annotation|Path|RelativePath|BrowserContentPath) Value="[^"]*"/g;

/**
 * A name with a slash is a group and a track in it. One clip can therefore raise two counters,
 * such as CLICK and 11 CLICK/CLICK.
 */
const WATCHED_TRACKS = ["CLICK", "Guide +GUIDE", "Inst 1", "BV 1", "11 CLICK/CLICK", "SOUNDCHECK/CLICK"];

function invalidNumbers(mode: InvalidNumber["mode"], number: string): RegExp {
	const names = FIELD_ORDER.filter((name) => NUMBER_FIELDS.get(name) === mode).join("|");
	// The lookahead includes the closing quote, so the number must fill the whole value. For an
	// int, "12.0" matches 12 but then meets a point instead of the quote, and is captured as
	// wrong. The whitespace after the name keeps Time from matching TimeSignature.
	return new RegExp(`<(${names})\\s(?:[^>]*?\\s)?Value="(?!${number}")([^"]*)"`, "g");
}

/** The numbers that would make Live refuse the set. */
export function collectGeneratedXmlValidationIssues(xml: string): NumberFieldIssues {
	// matchAll works on a copy of the pattern, so the shared global patterns carry no position
	// over. The sort is stable, which leaves equal tags in the order of the text.
	const numbers = INVALID_NUMBERS.flatMap((pattern) =>
		Array.from(xml.matchAll(pattern), ({ 1: tag = "", 2: value = "", index }) => ({
			tag,
			value,
			mode: NUMBER_FIELDS.get(tag) ?? "int",
			...lineAt(xml, index),
		})),
	).sort((a, b) => FIELD_ORDER.indexOf(a.tag) - FIELD_ORDER.indexOf(b.tag));

	const scales = Array.from(findTagBlocks(xml, "ScaleInformation")).filter(
		({ content }) => !hasNamedScale(content),
	);
	// A scale without a name reads as "0" and is thus not reported; "Minor" is.
	const scaleNames = scales
		.map(({ content, start }) => ({
			tag: "ScaleInformation/Name",
			value: readAttrValue(content, "Name") ?? "0",
			start,
		}))
		.filter(({ value }) => !/^-?\d+$/.test(value));

	return {
		invalidNumericNodeCount: numbers.length + scaleNames.length,
		invalidNumericNodes: [
			...numbers,
			...scaleNames.map(({ tag, value, start }) => ({
				tag,
				value,
				mode: "int" as const,
				...lineAt(xml, start),
			})),
		],
		invalidScaleInformationNameCount: scaleNames.length,
		invalidScaleInformationNames: scaleNames.map(({ tag, value }) => ({ tag, value })),
	};
}

function lineAt(xml: string, position: number): Pick<InvalidNumber, "line" | "offendingXmlLine"> {
	// The sticky pattern reads from the start of the line to its end, without splitting the whole
	// text. On the first line lastIndexOf gives -1, which becomes position 0.
	const restOfLine = /.*/y;
	restOfLine.lastIndex = xml.lastIndexOf("\n", position) + 1;
	return { line: lineFromIndex(xml, position), offendingXmlLine: restOfLine.exec(xml)?.[0] ?? "" };
}

/** Whether the clips that a stage wrote can live together in one set. */
export function validateGeneratedAudioClipObjectGraph(
	tracks: readonly TrackEntry[],
	writtenClips: readonly WrittenClip[],
): ClipGraphFindings {
	const writtenPaths = new Set(writtenClips.map(storedPath));
	// Counts every clip on these tracks, not just the written ones, and gives one error per track.
	const misplacedClips = tracks
		.filter(({ type }) => type === "MidiTrack" || type === "GroupTrack")
		.map(({ type, name = "unnamed", xml }) => ({
			track: `${type}:${name}`,
			count: countTag(xml, "AudioClip"),
		}))
		.filter(({ count }) => count > 0);
	// The path is the only mark of a written clip, so another clip on an audio track with the same
	// file is checked along with it.
	const clips = tracks
		.filter(({ type }) => type === "AudioTrack")
		.flatMap(({ xml }) => Array.from(findTagBlocks(xml, "AudioClip"), ({ content }) => content))
		.filter((clip) => writtenPaths.has(clipPath(clip)));

	// A clip without an Id becomes 0, which never counts as repeated.
	const duplicateAudioClipIdCount = countRepeated(
		clips.map((clip) => readAttrInt(clip, "AudioClip", "Id") ?? 0),
	);
	// The values of all clips go into one list, so a repeat inside a single clip counts as well.
	const countRepeatedIn = (element: string) =>
		countRepeated(clips.flatMap((clip) => collectTagValueInts(clip, element)));
	const duplicateGeneratedNestedIdCount = countRepeatedIn("Id");
	const duplicateGeneratedPointeeIdCount = countRepeatedIn("PointeeId");
	const duplicateGeneratedListIdCount = countRepeatedIn("ListId");

	// Placeholders give one entry per clip, while repeated ids give one entry per kind; how many
	// there are stands in the counts below.
	const errors = [
		...misplacedClips.map(({ track }) => `audio_clip_in_invalid_parent:${track}`),
		...clips.filter(holdsPlaceholder).map(() => "generated_clip_contains_placeholder"),
		...(duplicateAudioClipIdCount > 0 ? ["duplicate_audio_clip_id"] : []),
		...(duplicateGeneratedNestedIdCount > 0 ? ["duplicate_generated_nested_id"] : []),
		...(duplicateGeneratedPointeeIdCount > 0 ? ["duplicate_generated_pointee_id"] : []),
		...(duplicateGeneratedListIdCount > 0 ? ["duplicate_generated_list_id"] : []),
	];
	return {
		generatedAudioClipObjectGraphValid: errors.length === 0,
		generatedAudioClipObjectGraphErrors: errors,
		duplicateAudioClipIdCount,
		duplicateGeneratedNestedIdCount,
		duplicateGeneratedPointeeIdCount,
		duplicateGeneratedListIdCount,
		invalidAudioClipParentCount: misplacedClips.reduce((sum, { count }) => sum + count, 0),
	};
}

/** How many numbers occur more than once. 0 is no id. */
function countRepeated(ids: readonly number[]): number {
	const seen = new Set<number>();
	const repeated = new Set<number>();
	for (const id of ids) {
		// Looks before it adds, so a first occurrence is no repeat. The numbers 5, 5, 5, 7, 7, 0,
		// 0 give 2.
		if (id !== 0 && seen.has(id)) repeated.add(id);
		seen.add(id);
	}
	return repeated.size;
}

function holdsPlaceholder(clip: string): boolean {
	// The first test spares most clips the costly replacement. Only a clip with a hit is tested
	// again without the user's text.
	return PLACEHOLDER.test(clip) && PLACEHOLDER.test(clip.replace(USER_TEXT, ""));
}

/** Looks for everything that a stage wrote where Live's arrangement shows it. */
export function collectVisibleArrangementPlacement(
	{ xml, tracks }: SetText,
	writtenClips: readonly WrittenClip[],
	writtenLocatorCount: number,
): VisiblePlacement {
	// Counts how often each file was written, since a song's file may be used by several clips.
	const toFind = new Map<string, number>();
	for (const path of writtenClips.map(storedPath)) toFind.set(path, (toFind.get(path) ?? 0) + 1);

	const groupNames = new Map(
		tracks
			.filter(({ type }) => type === "GroupTrack")
			.map((group) => [parseTrackId(group.xml, "GroupTrack"), group.name]),
	);
	// Starting at 0 keeps watched tracks without clips in the report; names that are not in the
	// map are ignored.
	const visibleClipCounts = new Map(WATCHED_TRACKS.map((name) => [name, 0]));
	const countVisibleClip = (name: string) => {
		const count = visibleClipCounts.get(name);
		if (count !== undefined) visibleClipCounts.set(name, count + 1);
	};
	let hasArrangementClips = false;
	let foundClipCount = 0;
	for (const { type, name = "", xml: track } of tracks) {
		if (type !== "AudioTrack") continue;
		const group = groupNames.get(readTrackGroupId(track));
		for (const { content: clip } of findTagBlocks(arrangementEvents(track), "AudioClip")) {
			// Set before the paths are compared, so clips that were not written also make the
			// parent path appear.
			hasArrangementClips = true;
			const path = clipPath(clip);
			const clipsLeft = toFind.get(path) ?? 0;
			if (clipsLeft === 0) continue;
			// Each find uses up one written clip. With two written and three present, the third is
			// skipped, so the found count cannot exceed the written one.
			toFind.set(path, clipsLeft - 1);
			foundClipCount += 1;
			countVisibleClip(name);
			if (group) countVisibleClip(`${group}/${name}`);
		}
	}

	const locators = findLocatorList(xml);
	const locatorCount = countTag(locators?.content ?? "", "Locator");
	const clipsInWrongContainerCount = writtenClips.length - foundClipCount;
	// The list may also hold locators that were not written, so the difference is kept from going
	// below zero. Otherwise a surplus here could cancel out missing clips in the sum below.
	const locatorsInWrongContainerCount = Math.max(writtenLocatorCount - locatorCount, 0);
	return {
		visibleArrangementAudioClipCount: foundClipCount,
		visibleArrangementLocatorCount: locatorCount,
		generatedAudioClipParentPaths: hasArrangementClips
			? ["AudioTrack/Sample/ArrangerAutomation/Events/AudioClip"]
			: [],
		generatedLocatorParentPath: locators?.locatorPath ?? null,
		targetTrackVisibleClipCounts: Object.fromEntries(visibleClipCounts),
		clipsInWrongContainerCount,
		locatorsInWrongContainerCount,
		visibleArrangementPlacementValid: clipsInWrongContainerCount + locatorsInWrongContainerCount === 0,
	};
}

function arrangementEvents(track: string): string {
	// Goes down one level at a time, so clips in session slots are not reached. A missing level
	// gives an empty text and therefore no clips.
	const sample = findTagBlock(track, "Sample")?.content ?? "";
	const arrangement = findTagBlock(sample, "ArrangerAutomation")?.content ?? "";
	return findTagBlock(arrangement, "Events")?.content ?? "";
}

/** Clips are told apart by their audio file. */
function storedPath({ filePath }: WrittenClip): string {
	// Escaped like the attribute in the set, because a path with an ampersand would otherwise
	// never match.
	return escapeXmlAttr(filePath);
}

function clipPath(clip: string): string {
	return readAttrValue(clip, "Path") ?? "";
}
