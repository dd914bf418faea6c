import { errorMessage } from "../../core/errorMessage.ts";
import type { CuePointsExportResult } from "../../exports/cuePoints/cuePointsRecords.ts";
import { buildDeskProject } from "../../planning/setlist/deskProject.ts";
import { gigLoom } from "../bridge.ts";
import { showNotice } from "../notices.ts";
import { showFile } from "../project/shownPlaces.ts";
import { state } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import { explainSong, hasNoSongs } from "./deskSongs.ts";

/** Has no dialog of its own: all that there is to choose is the folder. */
export async function openCuePointsExport(): Promise<void> {
	const title = t("cue.export.title");
	const { songs, project } = state;
	if (!gigLoom.cuepoints) return showNotice("error", title, t("cue.export.unavailable"));
	if (hasNoSongs(title)) return;
	const { sampleRate, bitDepth } = project.settings;
	try {
		const folder = await gigLoom.cuepoints.pickOutputDir();
		if (!folder.ok) throw new Error(folder.message);
		const { path: outputDir } = folder;
		if (!outputDir) return;
		showNotice("info", title, t("cue.export.running", { n: songs.length }));
		const request = { project: buildDeskProject(songs), outputDir, options: { sampleRate, bitDepth } };
		const answer = await gigLoom.cuepoints.exportBundle(request);
		if (!answer.ok) throw new Error(("message" in answer ? answer.message : answer.error) ?? "");
		tellOfSongs(answer, `${outputDir}/CuePoints`);
	} catch (error) {
		showNotice("error", title, t("cue.export.failed"), { detail: errorText(errorMessage(error)) });
	}
}

/** The bundle counts as much as it has audio: cues alone give the operator no track. */
function tellOfSongs({ cuepoints, lightshow }: CuePointsExportResult, folder: string): void {
	const title = t("cue.export.title");
	const songs = cuepoints?.songs ?? [];
	const silent = songs.filter(({ songWav }) => songWav === null);
	const mixes = silent.map(({ slotIndex }) => lightshow?.songResults[slotIndex]);
	const reasons = silent.map(({ songName, error }, index) => {
		const mix = mixes[index];
		return `${songName}: ${(mix && explainSong(mix)) ?? errorText(error ?? "")}`;
	});
	const exported = songs.length - silent.length;
	// A speech between two songs has no audio, and needs none.
	const isWhole = exported > 0 && mixes.every((mix) => mix?.status === "skipped");
	const texts = exported > 0 ? [t("cue.export.success", { n: exported })] : [t("cue.export.failed")];
	if (silent.length > 0) {
		texts.push(t("cue.export.silent", { songs: silent.map(({ songName }) => songName).join(", ") }));
	}
	showNotice(isWhole ? "success" : "error", title, texts.join(" "), {
		detail: reasons.join("\n") || null,
	});
	if (exported > 0) showFile(folder);
}
