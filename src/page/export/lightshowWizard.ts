import { errorMessage } from "../../core/errorMessage.ts";
import { buildDeskProject } from "../../planning/setlist/deskProject.ts";
import { CANONICAL_FRAME_RATE } from "../../writers/timecode/canonicalSlotPlan.ts";
import { gigLoom } from "../bridge.ts";
import { hideNotice } from "../notices.ts";
import { showFile } from "../project/shownPlaces.ts";
import { noticeNewBounces } from "../setlist/newBounces.ts";
import { state, update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import { markLightshowExportDone } from "./deskExports.ts";
import { failureOf, isDeskExportRefused } from "./deskSongs.ts";
import { buildExportPayload, createInitialState, type LightshowWizardState } from "./lightshowWizardState.ts";

export async function openLightshowExportWizard(): Promise<void> {
	if (isDeskExportRefused(t("light.title"))) return;
	// With its details open, it would lie over the wizard's buttons.
	hideNotice();
	await noticeNewBounces();
	const { songs, project, appSettings } = state;
	const { sampleRate, bitDepth } = project.settings;
	const lightshowWizard = createInitialState(buildDeskProject(songs), {
		frameRate: appSettings?.ltcFps ?? CANONICAL_FRAME_RATE,
		targetSampleRate: Number(sampleRate),
		targetBitDepth: Number(bitDepth),
	});
	update({ lightshowWizard });
}

export function changeWizard(patch: Partial<LightshowWizardState>): void {
	const { lightshowWizard } = state;
	if (lightshowWizard) update({ lightshowWizard: { ...lightshowWizard, ...patch } });
}

/** An export goes on until it is done. */
export function closeLightshowWizard(): void {
	if (state.lightshowWizard?.songInFlight === null) update({ lightshowWizard: null });
}

export async function chooseLightshowFolder(): Promise<void> {
	const answer = await gigLoom.lightshow?.pickOutputDir();
	if (answer?.ok === false) changeWizard({ error: errorText(answer.message) });
	else if (answer?.path) changeWizard({ outputDir: answer.path, error: null });
}

export async function exportLightshow(): Promise<void> {
	const { lightshowWizard: wizard } = state;
	if (!wizard || wizard.songInFlight !== null) return;
	changeWizard({ songInFlight: 1, manifest: null, error: null });
	const stopListening = gigLoom.onDeskExportProgress?.(({ song }) => changeWizard({ songInFlight: song }));
	const answer = await gigLoom.lightshow
		?.exportBundle({ ...buildExportPayload(wizard), projectPath: state.project.path })
		.catch((error) => ({ ok: false, error: errorMessage(error) }) as const);
	stopListening?.();
	if (answer?.ok) markLightshowExportDone();
	const manifest = answer && "songResults" in answer && answer.songResults.length > 0 ? answer : null;
	changeWizard({ songInFlight: null, manifest, error: manifest || !answer ? null : failureOf(answer) });
}

export function showLightshowFolder(): void {
	const { outputDir = "" } = state.lightshowWizard ?? {};
	showFile(`${outputDir}/Lightshow`);
}
