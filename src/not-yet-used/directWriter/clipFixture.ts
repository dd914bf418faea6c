import { existsSync } from "node:fs";
import { join } from "node:path";
import { readAlsXml } from "../../live-set/setFile.ts";
import { findTagBlock, readAttrValue } from "../../live-set/tagBlocks.ts";

/** A clip that new ones can be made from, or why there is none. */
export type ClipDonor = { xml: string } | { issue: string };

/** Takes the first audio clip of a set that somebody put into the project, or named. */
export function findClipDonor(projectPath: string, fixturePath: string | null): ClipDonor {
	const places = [fixturePath ?? "", join(projectPath, "fixtures", "ableton", "audio_clip_fixture.als")];
	const path = places.find((place) => existsSync(place));
	if (!path) return { issue: "audio_clip_fixture_missing" };
	try {
		const clip = findTagBlock(readAlsXml(path), "AudioClip")?.content;
		if (!clip) return { issue: "audio_clip_template_missing" };
		const hasPath = readAttrValue(clip, "Path") !== undefined;
		return hasPath ? { xml: clip } : { issue: "audio_clip_template_missing_fileref" };
	} catch {
		return { issue: "audio_clip_fixture_read_failed" };
	}
}
