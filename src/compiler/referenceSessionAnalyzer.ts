/*
 * Turns the text of a set into one flat description: counts, tracks with their parents and
 * children, locators, and sample elements to clone. The entry point checks that the file exists,
 * reads it through the shared open sets and hands the text to a single describing function. A
 * failure takes the same way with an empty text, so that both outcomes have the same members.
 * Tracks are analysed first, since the group list, the counts by type and the texts by name are
 * all derived from them.
 */
import { existsSync } from "node:fs";
import { errorMessage } from "../core/errorMessage.ts";
import { createOpenSets, type OpenSets, type SetText, setText } from "../live-set/openSets.ts";
import { GOLD_GROUPS } from "../live-set/setIntegrity.ts";
import { countTag, findTagBlock, readAttrInt, readAttrValue } from "../live-set/tagBlocks.ts";
import { parseTrackId, readTrackGroupId, type TrackEntry, type TrackType } from "../live-set/tracks.ts";
import { listSetLocators } from "../templates/setLocators.ts";

/** Everything that a reference set holds, for support and as the compiler's entry check. */
export interface ReferenceSessionAnalysis {
	referenceAlsPath: string | null;
	xmlVersion: string | null;
	/** The release of Live that saved the set. */
	liveVersion: string | null;
	trackCount: number;
	/**
	 * The length of `groupTree`, which holds one node for each group track.
	 */
	groupTrackCount: number;
	audioTrackCount: number;
	midiTrackCount: number;
	returnTrackCount: number;
	locatorCount: number;
	audioClipCount: number;
	midiClipCount: number;
	automationEnvelopeCount: number;
	tracks: AnalysedTrack[];
	groupTree: GroupNode[];
	locators: { name: string | null; time: number }[];
	/**
	 * Null only in a failed analysis. A set that was read has an object here, even if its count is
	 * 0.
	 */
	tempoAutomation: { envelopeCount: number } | null;
	clipTemplates: ClipTemplates;
	/** The text of the first element of each kind and of all named tracks. */
	rawTemplates: ClipTemplates & {
		groupTracksByName: Record<string, string>;
		audioTracksByName: Record<string, string>;
		midiTracksByName: Record<string, string>;
		returnTracksByName: Record<string, string>;
		locatorTemplate: string | null;
		/**
		 * Holds one envelope at most, the first in the set, or is empty.
		 */
		automationEnvelopeTemplates: string[];
	};
	status: "ok" | "failed";
	error: string | null;
	/**
	 * Left out of a failed analysis, so test for it before reading its members.
	 */
	supportedForBuild?: {
		trackStructure: true;
		groupStructure: boolean;
		clipStructure: "planned";
		automation: "planned";
	};
}

export interface GroupNode {
	id: number;
	/**
	 * Null when both the effective name and the user's name are absent or blank.
	 */
	name: string | null;
	/** -1 outside every group. */
	trackGroupId: number;
	parentName: string | null;
	/**
	 * Direct children only: the tracks inside a nested group are listed at that group. Children
	 * without a name are left out, so the length can be smaller than the number of tracks in the
	 * group.
	 */
	childrenNames: string[];
}

export interface AnalysedTrack extends GroupNode {
	index: number;
	type: TrackType;
	/**
	 * -1 when the track states no colour.
	 */
	color: number;
	isGoldRequired: boolean;
	/**
	 * Start and end are positions in the text of the whole set, not in the track's own text. They
	 * no longer fit once that text is edited.
	 */
	rawXmlStart: number;
	rawXmlEnd: number;
	/**
	 * These three flags look for the bare opening tag in the track's text, so they tell of its
	 * presence and not of its contents.
	 */
	hasDeviceChain: boolean;
	hasSlots: boolean;
	hasMainSequencer: boolean;
	/**
	 * Audio and MIDI clips together.
	 */
	clipCount: number;
	automationEnvelopeCount: number;
}

interface ClipTemplates {
	audioClipTemplate: string | null;
	midiClipTemplate: string | null;
}

/** Never throws: a set that cannot be read gives a failed analysis. */
export function analyzeReferenceSession(
	referenceAlsPath: string | null,
	sets: OpenSets = createOpenSets(),
): ReferenceSessionAnalysis {
	// Describing an empty text gives every member with zero counts and empty lists, so a caller
	// can read a failed analysis like any other. `tempoAutomation` is overridden because the empty
	// text would give it a count of 0 instead of null.
	const failed = (error: string): ReferenceSessionAnalysis => ({
		...describeSet(referenceAlsPath, setText("")),
		tempoAutomation: null,
		status: "failed",
		error,
	});
	// Covers null, an empty path and a path with no file. It comes before the read, so these cases
	// get a fixed code instead of a message from the file system.
	if (!referenceAlsPath || !existsSync(referenceAlsPath)) return failed("reference_als_missing");
	try {
		// Reading goes through `sets`, so a caller that passes its own uses the same open sets
		// here as in its later steps.
		const description = describeSet(referenceAlsPath, sets.read(referenceAlsPath));
		return {
			...description,
			status: "ok",
			error: null,
			supportedForBuild: {
				trackStructure: true,
				groupStructure: description.groupTrackCount > 0,
				clipStructure: "planned",
				automation: "planned",
			},
		};
	} catch (error) {
		// `||` and not `??`, since an error may carry an empty message and `error` should still
		// say something.
		return failed(errorMessage(error) || "reference_als_analyze_failed");
	}
}

function describeSet(
	referenceAlsPath: string | null,
	set: SetText,
): Omit<ReferenceSessionAnalysis, "status" | "error" | "supportedForBuild"> {
	const { xml } = set;
	const tracks = analyzeTracks(set.tracks);
	const countTracks = (type: TrackType) => tracks.filter((track) => track.type === type).length;
	// `index` leads from the analysed track back to its entry in the set, which holds the text.
	// Tracks without a name are left out, and of several tracks with one name and type the last
	// one wins: two audio tracks called "Vox" leave a single key with the text of the second.
	const textsByName = (type: TrackType) =>
		Object.fromEntries(
			tracks.flatMap(({ name, type: trackType, index }) =>
				name !== null && trackType === type ? [[name, set.tracks[index]?.xml ?? ""]] : [],
			),
		);
	const clipTemplates = {
		audioClipTemplate: pickClipTemplate(xml, "AudioClip"),
		midiClipTemplate: pickClipTemplate(xml, "MidiClip"),
	};
	const envelope = pickClipTemplate(xml, "AutomationEnvelope");
	const locators = collectLocators(xml);
	const groupTree = buildGroupTree(tracks);
	return {
		referenceAlsPath,
		xmlVersion: /<\?xml[^>]*?\sversion="([^"]*)"/.exec(xml)?.[1] ?? null,
		liveVersion: readAttrValue(xml, "Ableton", "Creator") ?? null,
		trackCount: tracks.length,
		groupTrackCount: groupTree.length,
		audioTrackCount: countTracks("AudioTrack"),
		midiTrackCount: countTracks("MidiTrack"),
		returnTrackCount: countTracks("ReturnTrack"),
		locatorCount: locators.length,
		audioClipCount: countTag(xml, "AudioClip"),
		midiClipCount: countTag(xml, "MidiClip"),
		automationEnvelopeCount: countTag(xml, "AutomationEnvelope"),
		tracks,
		groupTree,
		locators,
		tempoAutomation: { envelopeCount: xml.split("Tempo").length - 1 },
		clipTemplates,
		rawTemplates: {
			groupTracksByName: textsByName("GroupTrack"),
			audioTracksByName: textsByName("AudioTrack"),
			midiTracksByName: textsByName("MidiTrack"),
			returnTracksByName: textsByName("ReturnTrack"),
			locatorTemplate: pickClipTemplate(xml, "Locator"),
			...clipTemplates,
			automationEnvelopeTemplates: envelope === null ? [] : [envelope],
		},
	};
}

function analyzeTracks(tracks: readonly TrackEntry[]): AnalysedTrack[] {
	// A pass of its own over all tracks, because parents and children are looked up across the
	// whole list in the next pass. `||` lets a blank name count as missing: an EffectiveName of ""
	// with a UserName of " Kick " gives "Kick".
	const named = tracks.map(({ type, xml }) => ({
		id: parseTrackId(xml, type) ?? -1,
		name: readAttrValue(xml, "EffectiveName")?.trim() || readAttrValue(xml, "UserName")?.trim() || null,
		trackGroupId: readTrackGroupId(xml) ?? -1,
	}));
	const nameById = new Map(named.map(({ id, name }) => [id, name]));
	// Links tracks by group id. With DRUMS at id 2 and Kick at `trackGroupId` 2, Kick gets
	// `parentName` "DRUMS" and DRUMS gets `childrenNames` ["Kick"]. Every track scans the full
	// list for its children, also those that are no groups.
	return tracks.map(({ type, start, end, xml }, index) => {
		// `named` was mapped from the same list, so there is an entry at each index. The fallback
		// only satisfies the type of an indexed read.
		const { id, name, trackGroupId } = named[index] ?? { id: -1, name: null, trackGroupId: -1 };
		return {
			index,
			type,
			id,
			name,
			trackGroupId,
			parentName: nameById.get(trackGroupId) ?? null,
			childrenNames: named.flatMap((child) => (child.trackGroupId === id && child.name ? [child.name] : [])),
			color: readAttrInt(xml, "Color") ?? -1,
			isGoldRequired: GOLD_GROUPS.includes(name ?? ""),
			rawXmlStart: start,
			rawXmlEnd: end,
			hasDeviceChain: xml.includes("<DeviceChain>"),
			hasSlots: xml.includes("<Slots>"),
			hasMainSequencer: xml.includes("<MainSequencer>"),
			clipCount: countTag(xml, "AudioClip") + countTag(xml, "MidiClip"),
			automationEnvelopeCount: countTag(xml, "AutomationEnvelope"),
		};
	});
}

/**
 * A flat list in the order of the tracks, not nested objects. Nesting has to be followed through
 * `trackGroupId`. The nodes are rebuilt so that they carry only the members of `GroupNode`.
 */
function buildGroupTree(tracks: readonly AnalysedTrack[]): GroupNode[] {
	return tracks
		.filter(({ type }) => type === "GroupTrack")
		.map(({ id, name, trackGroupId, parentName, childrenNames }) => ({
			id,
			name,
			trackGroupId,
			parentName,
			childrenNames,
		}));
}

function collectLocators(xml: string): ReferenceSessionAnalysis["locators"] {
	// A locator without a name is kept with null, and one without a time is placed at 0.
	return listSetLocators(xml).map(({ name = null, time = "0" }) => ({ name, time: Number(time) }));
}

/** The text of the first element of a name. */
function pickClipTemplate(xml: string, name: string): string | null {
	// Works for any tag, not only clips: locators and automation envelopes are picked with it too.
	return findTagBlock(xml, name)?.content ?? null;
}
