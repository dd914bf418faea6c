import { errorMessage } from "../../core/errorMessage.ts";
import { buildDeskProject } from "../../planning/setlist/deskProject.ts";
import { gigLoom } from "../bridge.ts";
import { hideNotice } from "../notices.ts";
import { showFile } from "../project/shownPlaces.ts";
import { noticeNewBounces } from "../setlist/newBounces.ts";
import { state, update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import { markLightshowExportDone } from "./deskExports.ts";
import { failureOf, isDeskExportRefused } from "./deskSongs.ts";
import {
	buildExportPayload,
	createInitialState,
	type LightshowWizardState,
	setExportError,
	setExportInFlight,
	setOutputDir,
} from "./lightshowWizardState.ts";

export async function openLightshowExportWizard(): Promise<void> {
	if (isDeskExportRefused(t("light.title"))) return;
	// With its details open, it would lie over the wizard's buttons.
	hideNotice();
	await noticeNewBounces();
	const { songs, project, appSettings } = state;
	const { sampleRate, bitDepth } = project.settings;
	const lightshowWizard = createInitialState(songs.length, buildDeskProject(songs).songs, {
		frameRate: appSettings?.ltcFps,
		targetSampleRate: Number(sampleRate),
		targetBitDepth: Number(bitDepth),
	});
	update({ lightshowWizard });
}

export function changeWizard(change: (wizard: LightshowWizardState) => LightshowWizardState): void {
	const { lightshowWizard } = state;
	if (lightshowWizard) update({ lightshowWizard: change(lightshowWizard) });
}

/** An export goes on until it is done. */
export function closeLightshowWizard(): void {
	if (state.lightshowWizard?.exportInFlight === false) update({ lightshowWizard: null });
}

export async function chooseLightshowFolder(): Promise<void> {
	const answer = await gigLoom.lightshow?.pickOutputDir();
	if (!answer || (answer.ok && answer.path === null)) return;
	changeWizard((wizard) =>
		answer.ok ? setOutputDir(wizard, answer.path ?? "") : setExportError(wizard, errorText(answer.message)),
	);
}

export async function exportLightshow(): Promise<void> {
	const { lightshowWizard: wizard } = state;
	if (!wizard || wizard.exportInFlight) return;
	changeWizard((started) => ({
		...setExportInFlight(started, true),
		songInFlight: 1,
		manifest: null,
		error: null,
	}));
	const stopListening = gigLoom.onDeskExportProgress?.(({ song }) =>
		changeWizard((running) => ({ ...running, songInFlight: song })),
	);
	const request = { ...buildExportPayload(wizard), project: { songs: wizard.songs } };
	const answer = await gigLoom.lightshow
		?.exportBundle({ ...request, projectPath: state.project.path })
		.catch((error) => ({ ok: false, error: errorMessage(error) }) as const);
	stopListening?.();
	if (answer?.ok) markLightshowExportDone(request.project);
	const manifest = answer && "songResults" in answer && answer.songResults.length > 0 ? answer : null;
	const error = manifest || !answer ? null : failureOf(answer);
	changeWizard((finished) => ({ ...setExportError(finished, error), manifest }));
}

export function showLightshowFolder(): void {
	const { outputDir = "" } = state.lightshowWizard ?? {};
	showFile(`${outputDir}/Lightshow`);
}
