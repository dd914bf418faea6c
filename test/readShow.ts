import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { readAlsXml } from "../src/live-set/setFile.ts";
import {
	countTag,
	decodeXml,
	findTagBlock,
	findTagBlocks,
	readAttrValue,
} from "../src/live-set/tagBlocks.ts";
import { collectTopLevelTracks } from "../src/live-set/tracks.ts";
import { listSetLocators } from "../src/templates/setLocators.ts";
import { readAutomation } from "./setAutomation.ts";

/** The clips of a set by track, and its locators, each with its place in beats. */
export function readShow(alsPath: string) {
	const xml = readAlsXml(alsPath);
	const clips = collectTopLevelTracks(xml).flatMap((track) => {
		const elements = ["AudioClip", "MidiClip"].flatMap((tag) => Array.from(findTagBlocks(track.xml, tag)));
		const places = elements.map(({ content }) => {
			const [start, end, name = ""] = ["CurrentStart", "CurrentEnd", "Name"].map((member) =>
				readAttrValue(content, member),
			);
			const notes = countTag(content, "MidiNoteEvent");
			return `${start}–${end} ${decodeXml(name)}${notes > 0 ? `: ${notes}` : ""}`;
		});
		return places.length > 0 ? [[track.name, places] as const] : [];
	});
	const locators = listSetLocators(xml).map(({ name = "", time }) => `${time} ${decodeXml(name)}`);
	const main = findTagBlock(xml, "MainTrack")?.content ?? "";
	const tempo = readAutomation(main, "Tempo");
	const timeSignature = readAutomation(main, "TimeSignature");
	return { ...Object.fromEntries(clips), locators, tempo, timeSignature };
}

/** The samples that a set speaks of; a backup's lie in its project, too. */
export function listSamples(alsPath: string, projectPath = dirname(alsPath)): string[] {
	const references = readAlsXml(alsPath).matchAll(/<RelativePath Value="([^"]+)"/g);
	return Array.from(new Set(Array.from(references, ([, path = ""]) => join(projectPath, decodeXml(path)))));
}

/** Those that are not in the set's project. */
export function findMissingSamples(alsPath: string): string[] {
	return listSamples(alsPath).filter((path) => !existsSync(path));
}
