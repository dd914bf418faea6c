import { errorMessage } from "../../core/errorMessage.ts";
import { type Message, tell } from "../../core/messages.ts";
import { downgradeAlsXmlToLive11 } from "../../live-set/live11.ts";
import type { OpenSets } from "../../live-set/openSets.ts";
import { tellOfEmptyTracks } from "../../writers/clips/emptyTracks.ts";
import { type CueClickResult, finalizeCueClick } from "../../writers/cues/cueClickStep.ts";
import { startStep } from "../exportProgress.ts";
import type { StepOutcome } from "../projectArtifacts.ts";
import type { GoldFullBuildRequest } from "./buildStage.ts";
import { addMidiDevices, type MidiDevicesReport } from "./midiDevices.ts";

/** What became of a set after its stages. */
export interface LastSteps {
	cueClick: CueClickResult;
	/** Missing while no release has MIDI devices. */
	midiDevices?: MidiDevicesReport;
	/** Missing where the project is for Live 12. */
	live11Downgrade?: StepOutcome;
	warnings: Message[];
}

/** What these steps need to know of a build. */
export type SetToComplete = Pick<
	GoldFullBuildRequest,
	"projectPath" | "workingAlsPath" | "project" | "show" | "withMidiDevices" | "onProgress"
>;

const NO_DEVICES: Pick<LastSteps, "midiDevices" | "warnings"> = { warnings: [] };

/**
 * Gives a set its click and cues, and the form of Live 11 where the project is for that. A step that fails
 * leaves the set whole, and a warning.
 */
export function completeSet(request: SetToComplete, sets: OpenSets): LastSteps {
	const { projectPath, workingAlsPath: alsPath, project, show, onProgress } = request;
	startStep({ stage: "cue_click", percent: 96, nextPercent: 99 }, onProgress);
	const { songs } = show.timelinePlan;
	const cueClick = finalizeCueClick({ sets, projectPath, alsPath, project, songs });
	const { midiDevices, warnings } = request.withMidiDevices ? addMidiDevices(request, sets) : NO_DEVICES;
	const version = fitLiveVersion(request, sets);
	const allWarnings = [...version.warnings, ...warnOfCues(cueClick), ...warnings];
	return { cueClick, midiDevices, ...version, warnings: allWarnings };
}

/** Live 11 opens no set of Live 12. */
export function fitLiveVersion(
	{ project, workingAlsPath, onProgress }: Pick<SetToComplete, "project" | "workingAlsPath" | "onProgress">,
	sets: OpenSets,
): Pick<LastSteps, "live11Downgrade" | "warnings"> {
	if (project.settings?.abletonVersion !== "Live 11") return { warnings: [] };
	startStep({ stage: "live11_downgrade", percent: 99, nextPercent: 100 }, onProgress);
	const live11Downgrade = downgradeAlsFileToLive11(workingAlsPath, sets);
	return { live11Downgrade, warnings: warnOfLiveVersion(live11Downgrade) };
}

function warnOfCues({ ok, clipsWritten = {}, missingSounds = [], ...result }: CueClickResult): Message[] {
	const { reason = "unknown", error = reason } = result;
	if (!ok) return [tell("cues_missing", { error })];
	const missing = tellOfEmptyTracks(clipsWritten);
	if (missingSounds.length === 0) return missing;
	return [...missing, tell("cue_sounds_missing", { sounds: missingSounds.join(", ") })];
}

function downgradeAlsFileToLive11(alsPath: string, sets: OpenSets): StepOutcome {
	try {
		const { xml, skipped, reason } = downgradeAlsXmlToLive11(sets.read(alsPath).xml);
		if (!skipped) sets.write(alsPath, xml);
		return { ok: true, reason };
	} catch (error) {
		return { ok: false, reason: "threw", error: errorMessage(error) };
	}
}

function warnOfLiveVersion({ ok, error = "" }: StepOutcome): Message[] {
	return ok ? [] : [tell("live11_failed", { error })];
}
