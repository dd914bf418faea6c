import type { SongModel } from "../project/songModel.ts";

/** What AbleSet does at the sections of a song. */
const ABLESET_FLAG_MAPS = ["sectionLoops", "sectionPause", "sectionLoopFull", "sectionQuickJump"] as const;

export type AbleSetFlagMap = (typeof ABLESET_FLAG_MAPS)[number];

/** Whether AbleSet learns of it. Older projects have loops and pauses without the song's switch for them. */
export function hasSectionLocators(song: Partial<Pick<SongModel, "ableSet" | AbleSetFlagMap>>): boolean {
	const hasFlags = () => ABLESET_FLAG_MAPS.some((map) => Object.values(song[map] ?? {}).some(Boolean));
	return song.ableSet?.writeSectionLocators ?? hasFlags();
}
