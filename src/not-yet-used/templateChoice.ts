import {
	BUNDLED_DEFAULT_TEMPLATE_ID,
	getBundledDefaultManifestPath,
	getBundledDefaultMetaPath,
	getBundledDefaultTemplateAssetPath,
} from "../templates/bundledDefaultTemplate.ts";

// Waits for a screen on which users choose a template by what it holds.

export function getBundledDefaultTemplateInfo() {
	return {
		templateId: BUNDLED_DEFAULT_TEMPLATE_ID,
		name: "GIG LOOM Default Ableton Template",
		source: "bundled_default",
		bundled: true,
		templatePath: getBundledDefaultTemplateAssetPath(),
		manifestPath: getBundledDefaultManifestPath(),
		metaPath: getBundledDefaultMetaPath(),
	} as const;
}

/** Reads a manifest file as it is; whether it is one, `validateTemplateManifest` tells. */
export function loadTemplateManifest(
	path: string,
	{ readTextFile }: { readTextFile: (path: string) => string },
): unknown {
	return JSON.parse(readTextFile(path));
}

export const TEMPLATE_TRACK_ROLES = {
	SECTIONS_CC: "sections_cc",
	CLICK: "click",
	CUE: "cue",
	LTC_MAIN: "ltc_main",
	GUIDE: "guide",
	LOOP_GUIDE: "loop_guide",
	AUTOTUNE_GROUP: "autotune_control_group",
};
