import { copyFileSync, mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { nowIso } from "../../core/ids.ts";
import { isRecord } from "../../core/isRecord.ts";
import { safePathSegment } from "../../core/pathSegment.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import { createDefaultPresets } from "./defaultPresets.ts";
import {
	createPresetModel,
	hasSettings,
	type PresetInput,
	type PresetModel,
	type PresetSummary,
	toPresetSummary,
} from "./presetModel.ts";

const INDEX = "index";
const byName = (a: PresetSummary, b: PresetSummary) => a.name.localeCompare(b.name);

export type PresetManager = ReturnType<typeof createPresetManager>;

/** Presets are files in one folder, with an index of them for lists. */
export function createPresetManager(options: { userDataPath?: string; projectPath?: string }) {
	const storageRoot = getPresetStorageRoot(options);

	function fileOf(id: string): string {
		if (!storageRoot) throw new Error("Preset storage root unavailable.");
		return join(storageRoot, `${id}.json`);
	}

	function listFiles(): string[] {
		mkdirSync(storageRoot ?? fileOf(""), { recursive: true });
		return readdirSync(storageRoot ?? "").filter((name) => !name.startsWith("."));
	}

	/** A new folder gets the standard presets. */
	function fillEmptyFolder(): void {
		if (listFiles().length > 0) return;
		const presets = createDefaultPresets();
		for (const preset of presets) write(preset.id, preset);
		writeIndex(presets.map(toPresetSummary));
	}

	function listPresets(): PresetSummary[] {
		fillEmptyFolder();
		const index = read(INDEX);
		return isRecord(index) && Array.isArray(index.presets) ? index.presets : rebuildIndex();
	}

	function rebuildIndex(): PresetSummary[] {
		const ids = listFiles().flatMap((name) => /^(.+)\.json$/.exec(name)?.[1] ?? []);
		const presets = ids.map(loadPreset).filter((preset) => preset !== null);
		return writeIndex(presets.map(toPresetSummary).sort(byName));
	}

	function loadPreset(id: string): PresetModel | null {
		fillEmptyFolder();
		const content = isPresetId(id) ? read(id) : null;
		// Its file's name is what it is found by.
		return isRecord(content) ? createPresetModel({ ...content, id }) : null;
	}

	function savePreset(input: PresetInput): PresetModel {
		const preset = createPresetModel(input);
		if (!isPresetId(preset.id)) throw new Error(`Not a preset's id: ${preset.id}`);
		const others = listPresets().filter(({ id }) => id !== preset.id);
		write(preset.id, preset);
		writeIndex([...others, toPresetSummary(preset)].sort(byName));
		return preset;
	}

	function deletePreset(id: string): { ok: true } {
		const others = listPresets().filter((preset) => preset.id !== id);
		if (isPresetId(id)) rmSync(fileOf(id), { force: true });
		writeIndex(others);
		return { ok: true };
	}

	function duplicatePreset(id: string): PresetModel | null {
		const preset = loadPreset(id);
		return (
			preset &&
			savePreset({ ...preset, id: null, name: `${preset.name} (Copy)`, createdAt: null, updatedAt: null })
		);
	}

	function exportPreset(id: string, targetPath: string): { ok: true; path: string } {
		if (!targetPath) throw new Error("export target path missing");
		if (!isPresetId(id)) throw new Error(`Not a preset's id: ${id}`);
		fillEmptyFolder();
		copyFileSync(fileOf(id), targetPath);
		return { ok: true, path: targetPath };
	}

	function importPreset(filePath: string): PresetModel {
		const content = readJson(filePath);
		if (!isRecord(content) || !hasSettings(createPresetModel(content)))
			throw new Error("invalid preset json");
		return savePreset(content);
	}

	function read(id: string): unknown {
		return readJson(fileOf(id));
	}

	function write(id: string, content: object): void {
		writeFileSafely(fileOf(id), JSON.stringify(content, null, 2));
	}

	function writeIndex(presets: PresetSummary[]): PresetSummary[] {
		write(INDEX, { updatedAt: nowIso(), presets });
		return presets;
	}

	return {
		storageRoot,
		listPresets,
		loadPreset,
		savePreset,
		deletePreset,
		duplicatePreset,
		exportPreset,
		importPreset,
		listFiles,
	};
}

/** The user's own, or a project's. */
function getPresetStorageRoot({
	userDataPath,
	projectPath,
}: {
	userDataPath?: string;
	projectPath?: string;
}) {
	if (userDataPath) return join(userDataPath, "gig-loom", "presets");
	return projectPath ? join(projectPath, "GigLoom", "presets") : null;
}

/** An id names a file, and the index is none of the presets on any disk. */
function isPresetId(id: string): boolean {
	return safePathSegment(id) === id && id.toLowerCase() !== INDEX;
}

/** Null for a file that is missing or damaged. */
function readJson(path: string): unknown {
	try {
		return JSON.parse(readFileSync(path, "utf8"));
	} catch {
		return null;
	}
}
