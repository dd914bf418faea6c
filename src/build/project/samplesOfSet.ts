import { existsSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import {
	decodeXml,
	findTagBlocks,
	readAttrInt,
	readAttrValue,
	writeAttrValue,
} from "../../live-set/tagBlocks.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { haveSameContents } from "../../services/fileVersion.ts";
import {
	FOLDER_NONE,
	FOLDER_PROJECT,
	FOLDER_SET,
	withSlashes,
} from "../../writers/clips/audioClipFromDonor.ts";

/**
 * The text of a set that moves into another project. Files that stay behind are named by their whole path: Live
 * looks for the others only in the project that the set lies in now.
 */
export function keepSamplesInReach(xml: string, formerAlsPath: string, projectPath: string): string {
	const setFolder = dirname(formerAlsPath);
	const folders = new Map([
		[FOLDER_SET, setFolder],
		[FOLDER_PROJECT, findProjectAround(setFolder) ?? setFolder],
	]);
	const edits = Array.from(findTagBlocks(xml, "FileRef")).flatMap(({ start, end, content }) => {
		const folder = folders.get(readAttrInt(content, "RelativePathType") ?? FOLDER_NONE);
		const relativePath = decodeXml(readAttrValue(content, "RelativePath") ?? "");
		const wholePath = decodeXml(readAttrValue(content, "Path") ?? "");
		const newPath = join(projectPath, relativePath);
		// What the show brings is in its place, whatever the former project has of this name.
		if (!folder || !relativePath || wholePath === withSlashes(newPath)) return [];
		const formerPath = join(folder, relativePath);
		// A set that was taken out of its project knows only the whole paths.
		const path = existsSync(formerPath) ? formerPath : wholePath;
		const size = readAttrInt(content, "OriginalFileSize") ?? 0;
		return isCloser(path, newPath, size) ? [{ start, end, text: nameByWholePath(content, path) }] : [];
	});
	return applyEdits(xml, edits);
}

/**
 * Whether only the former place has the file that is meant. Both projects can have a "Drums.wav"; the set knows its
 * size, but loops are often equally long.
 */
function isCloser(formerPath: string, path: string, size: number): boolean {
	const formerSize = sizeOf(formerPath);
	const newSize = sizeOf(path);
	if (formerSize === null || formerPath === path) return false;
	if (newSize === null) return true;
	return formerSize === size && (newSize !== size || !haveSameContents(formerPath, path));
}

const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? null;

function nameByWholePath(fileRef: string, path: string): string {
	const values = [
		["RelativePathType", FOLDER_NONE],
		["RelativePath", ""],
		["Path", withSlashes(path)],
	] as const;
	return values.reduce((xml, [element, value]) => writeAttrValue(xml, element, value), fileRef);
}

/** The folder that Live takes for a set's project. */
function findProjectAround(folder: string): string | null {
	if (existsSync(join(folder, "Ableton Project Info"))) return folder;
	const parent = dirname(folder);
	return parent === folder ? null : findProjectAround(parent);
}
