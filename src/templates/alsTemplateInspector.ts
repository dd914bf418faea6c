import { readFileSync } from "node:fs";
import { nowIso } from "../core/ids.ts";
import { isGzip, unpackAlsXml } from "../live-set/setFile.ts";
import { findTagBlock, readAttrValue } from "../live-set/tagBlocks.ts";
import { collectTopLevelTracks, getTrackName, type TrackType } from "../live-set/tracks.ts";
import { type FindingStatus, findingStatus, type TemplateFinding } from "./findings.ts";
import { listSetLocators } from "./setLocators.ts";
import { lookAtTemplateFile, type TemplateFile } from "./templateFile.ts";

/** What a template set holds; it describes and forbids nothing. */
export interface IntrospectionReport {
	status: FindingStatus;
	templatePath: string;
	generatedAt: string;
	readOnly: true;
	fileExists: boolean;
	extensionOk: boolean;
	fileType: SetFileType;
	/** The Live version that saved the set. */
	abletonVersion: string;
	tracks: IntrospectedTrack[];
	locators: IntrospectedLocator[];
	tempoHints: string[];
	deviceNames: string[];
	routingHints: string[];
	issues: TemplateFinding[];
}

export interface IntrospectedTrack {
	id: string;
	name: string;
	type: string;
	parent: "unknown";
	order: number;
	isFoldable: boolean;
}

export interface IntrospectedLocator {
	id: string;
	name: string;
	time: string;
}

type SetFileType = "gzip" | "xml" | "unknown";

const trackLimit = 300;
const locatorLimit = 200;

const trackTypes: Record<TrackType, string> = {
	AudioTrack: "audio",
	MidiTrack: "midi",
	GroupTrack: "group",
	ReturnTrack: "return",
};

export function inspectAlsTemplate(templatePath: string): IntrospectionReport {
	const file = lookAtTemplateFile(templatePath);
	const fileFault = faultOfFile(file);
	const { fileType, setText, issues } = fileFault
		? { fileType: "unknown" as const, setText: "", issues: [fileFault] }
		: readSetText(readFileSync(templatePath));
	const tracks = listTracks(setText);
	if (setText && tracks.length === 0) {
		issues.push(finding("no_tracks", "warning", "No tracks detected from XML."));
	}
	return {
		status: findingStatus(issues),
		templatePath,
		generatedAt: nowIso(),
		readOnly: true,
		fileExists: file.fileExists,
		extensionOk: file.extensionOk,
		fileType,
		abletonVersion:
			readAttrValue(setText, "Ableton", "MinorVersion") ||
			readAttrValue(setText, "Ableton", "MajorVersion") ||
			"unknown",
		tracks,
		locators: listSetLocators(setText)
			.slice(0, locatorLimit)
			.map(({ name, time }, index) => ({
				id: `locator_${index + 1}`,
				name: name || `Locator ${index + 1}`,
				time: time || "unknown",
			})),
		tempoHints: [],
		deviceNames: [],
		routingHints: [],
		issues,
	};
}

function faultOfFile({ fileExists, extensionOk, sizeBytes }: TemplateFile): TemplateFinding | undefined {
	if (!fileExists) return finding("missing_file", "blocker", "Template file not found.");
	if (!extensionOk) return finding("invalid_extension", "blocker", "Template is not .als");
	if (sizeBytes === 0) return finding("empty_file", "blocker", "Template file is empty.");
}

function readSetText(data: Buffer): { fileType: SetFileType; setText: string; issues: TemplateFinding[] } {
	const fileType = detectType(data);
	const issues: TemplateFinding[] = [];
	let setText = "";
	try {
		if (fileType !== "unknown") setText = unpackAlsXml(data);
	} catch {
		issues.push(finding("gzip_decode_failed", "warning", "Could not decode .als gzip payload."));
	}
	if (!setText) issues.push(finding("unsupported_format", "warning", "No readable XML payload extracted."));
	return { fileType, setText, issues };
}

function detectType(data: Buffer): SetFileType {
	if (isGzip(data)) return "gzip";
	return data.toString("utf8", 0, 200).trimStart().startsWith("<") ? "xml" : "unknown";
}

function listTracks(setText: string): IntrospectedTrack[] {
	const tracks = collectTopLevelTracks(setText).map(({ type, name }) => ({ type: trackTypes[type], name }));
	const master = findTagBlock(setText, "MasterTrack");
	if (master) tracks.push({ type: "master", name: getTrackName(master.content) });
	return tracks.slice(0, trackLimit).map(({ type, name }, index) => ({
		id: `track_${index + 1}`,
		name: name || "unknown",
		type,
		parent: "unknown",
		order: index + 1,
		isFoldable: type === "group",
	}));
}

function finding(code: string, severity: TemplateFinding["severity"], message: string): TemplateFinding {
	return { code: `template_introspection_${code}`, severity, message };
}
