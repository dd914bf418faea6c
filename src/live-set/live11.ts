import { findTagBlock, findTagBlocks, readAttrValue } from "./tagBlocks.ts";
import { applyEdits, cutsOf, replacementsOf, type TextEdit } from "./textEdits.ts";

/** What Live 11.3.21 writes; the revision belongs to this very version. */
export const LIVE_11_HEADER = {
	majorVersion: "5",
	minorVersion: "11.0_11300",
	schemaChangeCount: "3",
	creator: "Ableton Live 11.3.21",
	revision: "5ac24cad7c51ea0671d49e6b4885371f15b57c1e",
} as const;

/** A set has one. */
const ROOT_TAG = /<Ableton\s[^>]*>/g;

const FAMILIES = ["10", "11", "12"] as const;

/** Live 11 has no such devices, and refuses lists whose members it does not know. */
const LIVE_12_ONLY_ELEMENTS = ["ContentLanes", "ExpressionLanes", "InstrumentMeld", "Roar", "MxPatchRef"];

/** Live 11 refuses attributes that it does not know, too. */
const SLICES_ATTRIBUTE = /\sInitUpdateAreSlicesFromOnsetsEditableAfterRead="[^"]*"/g;
const MIDI_TOOL_ATTRIBUTE =
	/\sSelected(?:ToolPanel|TransformationName|GeneratorName)="[^"]*"(?<=<(?:Midi|Audio|Group|Main|PreHear|Return)Track\s[^<>]*)/g;

const MAIN_TRACK_TAG = /(<\/?)MainTrack(?=[\s/>])/g;

/** Settings that only got another name; without the old one Live 11 would take its default. */
const LIVE_11_NAMES = new Map([
	["EnabledByUser", "Active"],
	["IsSongTempoLeader", "IsSongTempoMaster"],
	["AutoColorPickerForReturnAndMainTracks", "AutoColorPickerForReturnAndMasterTracks"],
]);

const RENAMED_SETTING = new RegExp(`\\b(?:${Array.from(LIVE_11_NAMES.keys()).join("|")})(?=[\\s/>])`, "g");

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
	return { ...convert(xml), skipped: false, fromInfo, toInfo: { family: "11", ...LIVE_11_HEADER } };
}

/** For a set of an older Live into which parts of Live 12.1 were written. The release that it names stays. */
export function fitPartsToSet(xml: string): string {
	if (detectAlsVersion(xml).family === "11") return convertPartsToLive11(xml);
	const ownScale = findTagBlock(xml, "ScaleInformation", xml.lastIndexOf("</Tracks>"));
	return ownScale && hasNamedScale(ownScale.content) ? applyEdits(xml, namedScales(xml)) : xml;
}

/** Until Live 12.0 a `ScaleInformation` holds a text where later ones have a number. */
export function hasNamedScale(scaleInformation: string): boolean {
	return scaleInformation.includes("<RootNote ");
}

/** No such part holds an element that Live 11 lacks, and the set's own lists of these names are in its form. */
function convertPartsToLive11(xml: string): string {
	const [rootTag = ""] = xml.match(ROOT_TAG) ?? [];
	return convert(xml, []).xml.replace(ROOT_TAG, () => rootTag);
}

function convert(
	xml: string,
	unknownElements = LIVE_12_ONLY_ELEMENTS,
): { xml: string; transformations: Live11Transformation[] } {
	const unknown = unknownElements.map((tag) => ({ tag, elements: [...findTagBlocks(xml, tag)] }));
	const known = applyEdits(xml, cutsOf(unknown.flatMap(({ elements }) => elements)));

	const toolAttributes = replacementsOf(known, MIDI_TOOL_ATTRIBUTE, () => "");
	const mainTrackTags = replacementsOf(known, MAIN_TRACK_TAG, ([, opening]) => `${opening}MasterTrack`);
	const mainOutputs = replacementsOf(known, /AudioOut\/Main"/g, () => 'AudioOut/Master"');
	const converted = applyEdits(known, [
		...replacementsOf(known, ROOT_TAG, live11RootTag),
		...toolAttributes,
		...replacementsOf(known, SLICES_ATTRIBUTE, () => ""),
		...mainTrackTags,
		...mainOutputs,
		...replacementsOf(known, RENAMED_SETTING, ([name]) => LIVE_11_NAMES.get(name) ?? name),
		...namedScales(known),
	]);

	const closeTags = mainTrackTags.filter(({ text }) => text.startsWith("</")).length;
	const transformations: Live11Transformation[] = [
		{ kind: "header_swapped", to: { ...LIVE_11_HEADER } },
		...unknown.map(
			({ tag, elements }) => ({ kind: "element_removed", tag, count: elements.length }) as const,
		),
		{ kind: "track_attrs_stripped", count: toolAttributes.length },
		{ kind: "main_track_renamed", openTags: mainTrackTags.length - closeTags, closeTags },
		{ kind: "audio_out_renamed", count: mainOutputs.length },
	];
	return { xml: converted, transformations: transformations.filter(changedSomething) };
}

function changedSomething(transformation: Live11Transformation): boolean {
	if (transformation.kind === "header_swapped") return true;
	return (transformation.kind === "main_track_renamed" ? transformation.openTags : transformation.count) > 0;
}

export function detectAlsVersion(xml: string): AlsVersionInfo {
	const root = xml.match(ROOT_TAG)?.[0] ?? "";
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

/** The whole tag, whatever its form was: Live refuses attributes that it does not know. */
function live11RootTag(): string {
	const { majorVersion, minorVersion, schemaChangeCount, creator, revision } = LIVE_11_HEADER;
	const version = `MajorVersion="${majorVersion}" MinorVersion="${minorVersion}"`;
	return `<Ableton ${version} SchemaChangeCount="${schemaChangeCount}" Creator="${creator}" Revision="${revision}">`;
}

/** Live 12.1 numbers the scales; until 12.0 they have names, and "Major" is number 0 and the default. */
function namedScales(xml: string): TextEdit[] {
	return Array.from(findTagBlocks(xml, "ScaleInformation"), ({ start, end, content }) => {
		const text = content.replace("<Root ", "<RootNote ").replace(/<Name Value="\d+"/, '<Name Value="Major"');
		return { start, end, text };
	});
}
