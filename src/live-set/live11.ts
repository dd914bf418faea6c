import { writeFileSafely } from "../services/safeFiles.ts";
import { packAlsXml, readAlsXml } from "./setFile.ts";
import { findTagBlocks, readAttrValue } from "./tagBlocks.ts";
import { applyEdits } from "./textEdits.ts";

/** What Live 11.3.21 writes; the revision belongs to this very version. */
export const LIVE_11_HEADER = {
	majorVersion: "5",
	minorVersion: "11.0_11300",
	schemaChangeCount: "3",
	creator: "Ableton Live 11.3.21",
	revision: "5ac24cad7c51ea0671d49e6b4885371f15b57c1e",
} as const;

const FAMILIES = ["10", "11", "12"] as const;

/** Live 11 has no such devices, and refuses lists whose members it does not know. */
const LIVE_12_ONLY_ELEMENTS = ["ContentLanes", "ExpressionLanes", "InstrumentMeld", "Roar", "MxPatchRef"];

/** Settings that only got another name; without the old one Live 11 would take its default. */
const LIVE_11_NAMES = new Map([
	["EnabledByUser", "Active"],
	["IsSongTempoLeader", "IsSongTempoMaster"],
	["AutoColorPickerForReturnAndMainTracks", "AutoColorPickerForReturnAndMasterTracks"],
]);

export interface AlsVersionInfo {
	family: (typeof FAMILIES)[number] | null;
	minorVersion: string | null;
	schemaChangeCount: string | null;
	creator: string | null;
	revision: string | null;
}

export type Live11Transformation =
	| { kind: "header_swapped"; to: typeof LIVE_11_HEADER }
	| { kind: "element_removed"; tag: string; count: number }
	| { kind: "track_attrs_stripped"; count: number }
	| { kind: "main_track_renamed"; openTags: number; closeTags: number }
	| { kind: "audio_out_renamed"; count: number };

export interface Live11DowngradeResult {
	xml: string;
	transformations: Live11Transformation[];
	skipped: boolean;
	reason?: "already_live_11";
	fromInfo: AlsVersionInfo;
	toInfo: ({ family: "11" } & typeof LIVE_11_HEADER) | null;
}

/** One change of the whole text; without a transformation there was nothing to report. */
type Step = (xml: string) => { xml: string; transformation?: Live11Transformation | false };

const STEPS: readonly Step[] = [
	swapHeader,
	...LIVE_12_ONLY_ELEMENTS.map(
		(tag): Step =>
			(xml) =>
				removeElement(xml, tag),
	),
	stripMidiToolAttributes,
	renameMainTrack,
	renameMainOutput,
	renameSettings,
	nameScales,
];

/** Converts a set file in place. Throws when it cannot be read, converted or written; it is then untouched. */
export function downgradeAlsFileToLive11(
	filePath: string,
): Live11DowngradeResult & { filePath: string; wrote: boolean } {
	const result = downgradeAlsXmlToLive11(readAlsXml(filePath));
	if (!result.skipped) writeFileSafely(filePath, packAlsXml(result.xml));
	return { ...result, filePath, wrote: !result.skipped };
}

/** Makes a Live 12 set one that Live 11 opens; a Live 11 set comes back as it is. Throws for all others. */
export function downgradeAlsXmlToLive11(xml: string): Live11DowngradeResult {
	const fromInfo = detectAlsVersion(xml);
	if (fromInfo.family === "11") {
		return { xml, transformations: [], skipped: true, reason: "already_live_11", fromInfo, toInfo: null };
	}
	if (fromInfo.family !== "12") {
		throw new Error(
			`downgradeAlsXmlToLive11: input is not Live 12 (detected family: ${fromInfo.family ?? "unknown"}). ` +
				"Live 10 → Live 11 wird nicht unterstützt — Live 10 abspielen ist ein separates, in der Deepsearch " +
				"dokumentiertes Thema.",
		);
	}
	const transformations: Live11Transformation[] = [];
	let converted = xml;
	for (const step of STEPS) {
		const { xml: changed, transformation } = step(converted);
		converted = changed;
		if (transformation) transformations.push(transformation);
	}
	const toInfo = { family: "11", ...LIVE_11_HEADER } as const;
	return { xml: converted, transformations, skipped: false, fromInfo, toInfo };
}

const ROOT_TAG = /<Ableton\s[^>]*>/;

export function detectAlsVersion(xml: string): AlsVersionInfo {
	const root = ROOT_TAG.exec(xml)?.[0] ?? "";
	const attribute = (name: string) => readAttrValue(root, "Ableton", name) || null;
	const minorVersion = attribute("MinorVersion");
	const major = /^(\d+)\.\d+_/.exec(minorVersion ?? "")?.[1];
	return {
		family: FAMILIES.find((family) => family === major) ?? null,
		minorVersion,
		schemaChangeCount: attribute("SchemaChangeCount"),
		creator: attribute("Creator"),
		revision: attribute("Revision"),
	};
}

/** Writes the whole tag, whatever its form was: Live refuses attributes that it does not know. */
function swapHeader(xml: string): ReturnType<Step> {
	const { majorVersion, minorVersion, schemaChangeCount, creator, revision } = LIVE_11_HEADER;
	const version = `MajorVersion="${majorVersion}" MinorVersion="${minorVersion}"`;
	const origin = `SchemaChangeCount="${schemaChangeCount}" Creator="${creator}" Revision="${revision}"`;
	return {
		xml: xml.replace(ROOT_TAG, `<Ableton ${version} ${origin}>`),
		transformation: { kind: "header_swapped", to: { ...LIVE_11_HEADER } },
	};
}

function removeElement(xml: string, tag: string): ReturnType<Step> {
	const cuts = Array.from(findTagBlocks(xml, tag), ({ start, end }) => ({ start, end, text: "" }));
	return {
		xml: applyEdits(xml, cuts),
		transformation: cuts.length > 0 && { kind: "element_removed", tag, count: cuts.length },
	};
}

function stripMidiToolAttributes(xml: string): ReturnType<Step> {
	const toolAttribute = /\s+(?:SelectedToolPanel|SelectedTransformationName|SelectedGeneratorName)="[^"]*"/g;
	let count = 0;
	const stripped = xml.replace(/<(?:Midi|Audio|Group|Main|PreHear|Return)Track\s[^>]*/g, (track) => {
		count += track.match(toolAttribute)?.length ?? 0;
		return track.replace(toolAttribute, "");
	});
	return { xml: stripped, transformation: count > 0 && { kind: "track_attrs_stripped", count } };
}

function renameMainTrack(xml: string): ReturnType<Step> {
	const tags = { open: 0, close: 0 };
	const renamed = xml.replace(/<(\/?)MainTrack(?=[\s/>])/g, (_tag, slash: string) => {
		tags[slash ? "close" : "open"] += 1;
		return `<${slash}MasterTrack`;
	});
	return {
		xml: renamed,
		transformation: tags.open > 0 && {
			kind: "main_track_renamed",
			openTags: tags.open,
			closeTags: tags.close,
		},
	};
}

/** The quote ends the routing's target: a longer one is another target. */
function renameMainOutput(xml: string): ReturnType<Step> {
	const parts = xml.split('AudioOut/Main"');
	const count = parts.length - 1;
	return {
		xml: parts.join('AudioOut/Master"'),
		transformation: count > 0 && { kind: "audio_out_renamed", count },
	};
}

function renameSettings(xml: string): ReturnType<Step> {
	const names = Array.from(LIVE_11_NAMES.keys()).join("|");
	const tag = new RegExp(`<(/?)(${names})(?=[\\s/>])`, "g");
	return {
		xml: xml.replace(tag, (_tag, slash: string, name: string) => `<${slash}${LIVE_11_NAMES.get(name)}`),
	};
}

/** Live 12.1 numbers the scales; Live 11 calls them by name, and "Major" is number 0 and its default. */
function nameScales(xml: string): ReturnType<Step> {
	const edits = Array.from(findTagBlocks(xml, "ScaleInformation"), ({ start, end, content }) => {
		const text = content.replace("<Root ", "<RootNote ").replace(/<Name Value="\d+"/, '<Name Value="Major"');
		return { start, end, text };
	});
	return { xml: applyEdits(xml, edits) };
}
