import { endHelp } from "../help/helpMode.ts";
import type { HELP_TEXTS } from "../help/helpTexts.ts";
import { leaveProject } from "../project/projectFile.ts";
import { ensureRoutingConfig } from "../project/routing.ts";
import { patchAppSetting } from "../settings/appSettings.ts";
import { type PageState, state, update } from "../store.ts";
import { t } from "../texts/texts.ts";
import { type Box, type CardPlace, placeCard } from "./cardPlace.ts";
import { buildTutorialDemoSongs } from "./demoSongs.ts";
import { buildTutorialSteps, type TutorialStep } from "./tutorialSteps.ts";

/** A card leads through the page, which meanwhile shows a demo in place of the user's project. */
export interface Tour {
	steps: readonly TutorialStep[];
	index: number;
	texts: typeof HELP_TEXTS;
	/** The lit element with the card beside it. Null: the card stands in the middle. */
	place: { light: Box; card: CardPlace } | null;
	/** Brings back what the page showed before. */
	end: () => void;
}

/** Around the element that is shown. */
const PADDING = 6;

/** For somebody new. Who that is, only the settings know. */
export function shouldStartTutorial({ appSettings }: PageState): boolean {
	return appSettings?.onboardingCompleted === false;
}

export async function startTutorial(mode: "short" | "full"): Promise<void> {
	const { HELP_TEXTS: texts } = await import("../help/helpTexts.ts");
	// Nothing that is not saved may wait behind the demo, and no work may end in it.
	if (state.tour || !(await leaveProject())) return;
	endHelp();
	const before = {
		songs: state.songs,
		phase: state.phase,
		analysisMode: state.analysisMode,
		activeSongId: state.activeSongId,
		project: state.project,
		newProject: state.newProject,
		activeTab: state.activeTab,
		routingConfig: state.routingConfig,
		saveStatus: state.saveStatus,
		statusOpen: state.statusOpen,
	};
	const end = () => {
		removeEventListener("resize", showPlace);
		removeEventListener("scroll", showPlace, true);
		update({ ...before, tour: null });
		patchAppSetting({ onboardingCompleted: true });
	};
	addEventListener("resize", showPlace);
	addEventListener("scroll", showPlace, true);
	enterStep({ steps: buildTutorialSteps(mode), index: 0, texts, place: null, end }, 0);
}

/** Behind the last step lies the end. */
export function stepTour(delta: 1 | -1): void {
	const { tour } = state;
	if (!tour) return;
	const index = tour.index + delta;
	if (index === tour.steps.length) tour.end();
	else if (index >= 0) enterStep(tour, index);
}

function enterStep(tour: Tour, index: number): void {
	const step = tour.steps[index];
	if (!step) return;
	update({ ...screenOf(step), tour: { ...tour, index } });
	if (state.songs.length > 0) ensureRoutingConfig();
	// The page has its new shape then.
	requestAnimationFrame(() => requestAnimationFrame(showPlace));
}

/** Without a folder, so that nothing of it is ever saved. */
function screenOf({ screen }: TutorialStep): Partial<PageState> {
	const { project } = state;
	const shared = {
		newProject: { ...state.newProject, open: false },
		saveStatus: null,
		statusOpen: false,
		activeSongId: null,
	};
	if (screen === "empty") {
		return { ...shared, phase: "empty", analysisMode: null, songs: [], project: { ...project, path: null } };
	}
	const songs = buildTutorialDemoSongs();
	const demo = { ...shared, songs, project: { ...project, path: null, name: t("project.demoName") } };
	if (screen === "imported") return { ...demo, phase: "imported", analysisMode: null };
	const ready = { ...demo, phase: "ready", analysisMode: "manual" } as const;
	if (screen === "project") return ready;
	return { ...ready, activeSongId: songs[0]?.id ?? null, activeTab: screen };
}

/** Also after the window has changed. */
function showPlace(): void {
	const { tour } = state;
	const card = document.querySelector<HTMLElement>("#tour");
	if (!tour || !card) return;
	const target = document.querySelector(`[data-help="${tour.steps[tour.index]?.about}"]`);
	target?.scrollIntoView({ block: "nearest", inline: "nearest" });
	const { left = 0, top = 0, width = 0, height = 0 } = target?.getBoundingClientRect() ?? {};
	const cardSize = { width: card.offsetWidth, height: card.offsetHeight };
	const windowSize = { width: innerWidth, height: innerHeight };
	const light = {
		left: left - PADDING,
		top: top - PADDING,
		width: width + 2 * PADDING,
		height: height + 2 * PADDING,
	};
	const place =
		width && height ? { light, card: placeCard({ left, top, width, height }, cardSize, windowSize) } : null;
	update({ tour: { ...tour, place } });
	// The rest of the page cannot have the keyboard.
	if (!card.contains(document.activeElement)) card.querySelector<HTMLElement>(".primary")?.focus();
}
