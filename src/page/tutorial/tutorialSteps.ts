import type { HelpKey } from "../help/helpMode.ts";
import type { SongTab } from "../song/songVocabulary.ts";

export interface TutorialStep {
	/** The element that is shown, by its help, which the card repeats. Or one of the tour's own texts. */
	about: HelpKey | "welcome" | "done";
	/** What lies behind it: no songs yet, the demo just imported, its project, or a tab of its first song. */
	screen: "empty" | "imported" | "project" | SongTab;
	/** Only for those who take the whole tour. */
	isDetail?: true;
}

const STEPS: readonly TutorialStep[] = [
	{ about: "welcome", screen: "empty" },
	{ about: "dropzone", screen: "empty" },
	{ about: "choice-analyse", screen: "imported" },
	{ about: "song-row", screen: "stems" },
	{ about: "tab-bpm", screen: "bpm", isDetail: true },
	{ about: "tab-key", screen: "key", isDetail: true },
	{ about: "tab-stems", screen: "stems" },
	{ about: "tab-sections", screen: "sections" },
	{ about: "tab-click", screen: "click" },
	{ about: "tab-ableton", screen: "ableton", isDetail: true },
	{ about: "tab-volume", screen: "volume", isDetail: true },
	{ about: "tab-placement", screen: "placement", isDetail: true },
	{ about: "timecode", screen: "project", isDetail: true },
	{ about: "ableset", screen: "project", isDetail: true },
	{ about: "auto-mix-stems", screen: "project" },
	{ about: "status", screen: "project" },
	{ about: "done", screen: "project" },
];

export function buildTutorialSteps(mode: "short" | "full"): readonly TutorialStep[] {
	return mode === "full" ? STEPS : STEPS.filter(({ isDetail }) => !isDetail);
}
