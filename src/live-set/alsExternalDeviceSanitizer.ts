import { hasNamedScale } from "./live11.ts";
import { decodeXml, findTagBlocks, readAttrValue, tagsNamed, writeAttrValue } from "./tagBlocks.ts";
import { applyEdits, cutsOf, type TextEdit } from "./textEdits.ts";

export const DEFAULT_SAFE_PATH_PREFIXES: readonly string[] = [
	"/Applications/Ableton Live",
	"/Applications/Live",
	"/Library/Audio/Plug-Ins",
];

/** A device goes before the chain that holds it. */
const CONTAINER_TAGS_INNER_TO_OUTER = [
	"MxDeviceAudioEffect",
	"MxDeviceInstrument",
	"MxDeviceMidiEffect",
	"AudioEffectBranch",
	"InstrumentBranch",
	"MidiEffectBranch",
];

export interface SanitizerOptions {
	projectFolderPath?: string;
	safePathPrefixes?: readonly string[];
}

export interface RemovedDevice {
	path: string;
	enclosingTag: string | null;
	reason: "external_unsafe_path" | "no_container_found_stripped_patchref_only";
}

export interface ExternalDeviceSanitizeResult {
	xml: string;
	removedDevices: RemovedDevice[];
	stats: {
		totalPatchRefs: number;
		unsafePatchRefs: number;
		removedContainers: number;
		scaleInformationNamesFixed: number;
		inputBytes: number;
		outputBytes: number;
	};
}

interface Span {
	start: number;
	end: number;
}

interface Container extends Span {
	tag: string;
}

/**
 * Removes the Max for Live devices whose files lie outside trusted folders: Live fails to open a set that
 * refers to a device it cannot find. Scale names that are no numbers, which Live refuses too, become 0.
 */
export function sanitizeExternalDevices(
	xml: string,
	{ projectFolderPath = "", safePathPrefixes = [] }: SanitizerOptions = {},
): ExternalDeviceSanitizeResult {
	const safePrefixes = [...DEFAULT_SAFE_PATH_PREFIXES, ...safePathPrefixes, projectFolderPath];
	const { xml: repaired, fixedCount } = repairScaleInformationNames(xml);
	const patchRefs = findAllPatchRefs(repaired);
	const unsafe = patchRefs.filter(({ path }) => !pathIsSafe(path, safePrefixes));

	const containers = unsafe.length > 0 ? findContainers(repaired) : [];
	const removals = unsafe.map((patchRef) => ({
		...patchRef,
		container: containers.find((container) => encloses(container, patchRef)),
	}));
	const cuts = cutsOf(removals.map(({ container, start, end }) => container ?? { start, end }));
	const sanitized = applyEdits(repaired, cuts);
	return {
		xml: sanitized,
		removedDevices: removals.map(({ path, container }) => ({
			path,
			enclosingTag: container?.tag ?? null,
			reason: container ? "external_unsafe_path" : "no_container_found_stripped_patchref_only",
		})),
		stats: {
			totalPatchRefs: patchRefs.length,
			unsafePatchRefs: unsafe.length,
			removedContainers: cuts.length,
			scaleInformationNamesFixed: fixedCount,
			inputBytes: repaired.length,
			outputBytes: sanitized.length,
		},
	};
}

export function repairScaleInformationNames(xml: string): { xml: string; fixedCount: number } {
	const edits: TextEdit[] = [];
	for (const { start, end, content } of findTagBlocks(xml, "ScaleInformation")) {
		const name = readAttrValue(content, "Name");
		if (name === undefined || /^\s*-?\d+\s*$/.test(name) || hasNamedScale(content)) continue;
		edits.push({ start, end, text: writeAttrValue(content, "Name", 0) });
	}
	return { xml: applyEdits(xml, edits), fixedCount: edits.length };
}

/** The references to device files, with the path as the set stores it. */
export function findAllPatchRefs(xml: string): (Span & { path: string })[] {
	return Array.from(findTagBlocks(xml, "MxPatchRef"), ({ start, end, content }) => ({
		start,
		end,
		path: readAttrValue(content, "Path") ?? "",
	}));
}

/** A reference without a path names no file and harms nothing. */
export function pathIsSafe(path: string, prefixes: readonly string[]): boolean {
	const file = comparablePath(decodeXml(path));
	return file === "" || prefixes.some((prefix) => prefix !== "" && file.startsWith(comparablePath(prefix)));
}

/** File systems of stage computers ignore case; Live writes "/" on Windows too, and macOS splits umlauts. */
function comparablePath(path: string): string {
	return path.replaceAll("\\", "/").normalize("NFC").toLowerCase();
}

/** Everything that could be cut, devices first and inner elements before those around them. */
function findContainers(xml: string): Container[] {
	return CONTAINER_TAGS_INNER_TO_OUTER.flatMap((tag) => {
		const opened: number[] = [];
		const containers: Container[] = [];
		for (const { start, end, step } of tagsNamed(xml, tag)) {
			if (step === 1) opened.push(start);
			const opening = step === -1 ? opened.pop() : undefined;
			if (opening !== undefined) containers.push({ tag, start: opening, end });
		}
		return containers;
	});
}

function encloses(outer: Span, inner: Span): boolean {
	return outer.start <= inner.start && inner.end <= outer.end;
}
