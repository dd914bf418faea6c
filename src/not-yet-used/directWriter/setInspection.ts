import { existsSync, readFileSync } from "node:fs";
import { isGzip, readAlsXml, unpackAlsXml } from "../../live-set/setFile.ts";
import { countTag, type TagBlock } from "../../live-set/tagBlocks.ts";
import {
	collectTopLevelTracks,
	findLiveSetMainTracksBlock,
	findTrackByName,
	plainName,
	type TrackEntry,
	type TrackType,
} from "../../live-set/tracks.ts";
import { lookAtTemplateFile } from "../../templates/templateFile.ts";

export interface AlsInspection {
	status: "ok" | "unsupported" | "failed";
	readOnly: false;
	format: "gzip_xml" | "xml" | "unknown";
	xmlLength?: number;
	hash?: string | null;
	issues: { code: string; severity: "warning"; message: string }[];
	blockers?: string[];
}

/** Whether a file is a Live set that can be worked on. */
export function inspectAlsFile(path: string): AlsInspection {
	const { fileExists, extensionOk, sizeBytes, placeholderDetected, hash } = lookAtTemplateFile(path);
	if (!fileExists) return refuse("ALS-Datei fehlt.", "missing_als_file");
	if (!extensionOk) return refuse("Datei ist keine .als.", "invalid_extension");
	if (sizeBytes === 0) return refuse("ALS-Datei ist leer.", "empty_file");
	if (placeholderDetected) return refuse("MOCK_ALS_PLACEHOLDER erkannt.", "placeholder_detected");
	const data = readFileSync(path);
	const isPacked = isGzip(data);
	try {
		const xml = unpackAlsXml(data);
		const measured = { xmlLength: xml.length, hash };
		if (/<Ableton|<\?xml/.test(xml)) {
			return {
				status: "ok",
				readOnly: false,
				format: isPacked ? "gzip_xml" : "xml",
				...measured,
				issues: [],
			};
		}
		return isPacked
			? {
					...refuse("GZIP entpackt, aber kein klar lesbares Ableton XML erkannt."),
					format: "gzip_xml",
					...measured,
				}
			: { ...refuse("ALS ist weder GZIP/XML noch klar parsebar."), ...measured };
	} catch {
		return refuse("ALS GZIP konnte nicht gelesen werden.");
	}
}

/** Without a blocker, it may still be a set of a form that is not known. */
function refuse(message: string, blocker?: string): AlsInspection {
	return {
		status: blocker ? "failed" : "unsupported",
		readOnly: false,
		format: "unknown",
		issues: [{ code: "als_write_unsupported_operation", severity: "warning", message }],
		...(blocker && { blockers: [blocker] }),
	};
}

export interface TracksBlockDiscovery {
	block: TagBlock | null;
	/** Clips and devices have elements of that name, too. */
	candidateCount: number;
	/** -1 when there is none. */
	selectedBlockIndex: number;
	selectedBlockContains: Record<"audioTracks" | "midiTracks" | "groupTracks" | "returnTracks", number>;
}

/** The set's own track list, among all elements of that name. */
export function discoverMainTracksBlock(xml: string): TracksBlockDiscovery {
	const block = findLiveSetMainTracksBlock(xml) ?? null;
	const tracks = collectTopLevelTracks(xml);
	const count = (type: TrackType) => tracks.filter((track) => track.type === type).length;
	return {
		block,
		candidateCount: countTag(xml, "Tracks"),
		selectedBlockIndex: block ? countTag(xml.slice(0, block.start), "Tracks") : -1,
		selectedBlockContains: {
			audioTracks: count("AudioTrack"),
			midiTracks: count("MidiTrack"),
			groupTracks: count("GroupTrack"),
			returnTracks: count("ReturnTrack"),
		},
	};
}

export interface GroupTemplate {
	template: TrackEntry;
	sourcePath: string;
	selectedName: string;
}

const PREFERRED_GROUPS = ["BACKINGTRACKS + VI", "DRUMS", "INSTRUMENTAL", "11 CLICK"];

/** A group that new ones can be made from; null also when the set cannot be read. */
export function extractGroupTrackTemplateFromReference(path: string | null): GroupTemplate | null {
	const xml = path && readIfPossible(path);
	if (!xml) return null;
	const groups = collectTopLevelTracks(xml).filter(({ type }) => type === "GroupTrack");
	const preferred = PREFERRED_GROUPS.flatMap((name) => findTrackByName(groups, name) ?? []);
	const template = preferred[0] ?? groups[0];
	return template ? { template, sourcePath: path, selectedName: plainName(template) } : null;
}

/** What the reference set holds, for support; nothing when it cannot be read. */
export function inspectReferenceAls(path: string | null) {
	const xml = path === null ? null : readIfPossible(path);
	const tracks = collectTopLevelTracks(xml ?? "");
	const { block, ...tracksBlockDiscovery } = discoverMainTracksBlock(xml ?? "");
	const { audioTracks, midiTracks, groupTracks, returnTracks } = tracksBlockDiscovery.selectedBlockContains;
	const namesOf = (type: TrackType) => tracks.filter((track) => track.type === type).map(plainName);
	const groupTrackNames = namesOf("GroupTrack").filter(Boolean);
	return {
		referenceAlsPath: path,
		exists: path !== null && existsSync(path),
		gunzipOk: xml !== null,
		xmlLength: xml?.length ?? 0,
		liveSetTracksBlockFound: block !== null,
		midiTrackCount: midiTracks,
		audioTrackCount: audioTracks,
		groupTrackCount: groupTracks,
		returnTrackCount: returnTracks,
		groupTrackNames,
		audioTrackNamesSample: namesOf("AudioTrack").slice(0, 20),
		midiTrackNamesSample: namesOf("MidiTrack").slice(0, 20),
		hasBackingtracksVi: groupTrackNames.includes("BACKINGTRACKS + VI"),
		hasDrumsGroup: groupTrackNames.includes("DRUMS"),
		hasInstrumentalGroup: groupTrackNames.includes("INSTRUMENTAL"),
		tracksBlockDiscovery: xml === null ? null : tracksBlockDiscovery,
	};
}

function readIfPossible(path: string): string | null {
	try {
		return readAlsXml(path);
	} catch {
		return null;
	}
}
