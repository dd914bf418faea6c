import { errorMessage } from "../../core/errorMessage.ts";
import type { CuePointsExportResult, CuePointsSongResult } from "../../exports/cuePoints/cuePointsRecords.ts";
import type { CuePointsExportPayload } from "../../exports/exportPayloads.ts";
import { buildDeskProject } from "../../planning/setlist/deskProject.ts";
import { gigLoom } from "../bridge.ts";
import { hideNotice, showNotice } from "../notices.ts";
import { showFile } from "../project/shownPlaces.ts";
import { noticeNewBounces } from "../setlist/newBounces.ts";
import { state, update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import { explainSong, failureOf, isDeskExportRefused } from "./deskSongs.ts";

/** All that there is to choose is the folder. */
export async function openCuePointsExport(): Promise<void> {
	const title = t("cue.export.title");
	const { songs, project } = state;
	if (!gigLoom.cuepoints) return showNotice("error", title, t("cue.export.unavailable"));
	if (isDeskExportRefused(title)) return;
	const { sampleRate, bitDepth } = project.settings;
	update({ cuePointsSong: 0 });
	let stopListening: (() => void) | undefined;
	try {
		const folder = await gigLoom.cuepoints.pickOutputDir();
		if (!folder.ok) throw new Error(folder.message);
		const { path: outputDir } = folder;
		if (!outputDir) return;
		hideNotice();
		update({ cuePointsSong: 1 });
		stopListening = gigLoom.onDeskExportProgress?.(({ song }) => update({ cuePointsSong: song }));
		await noticeNewBounces();
		const desk = { project: buildDeskProject(songs), projectPath: project.path };
		const request = { ...desk, outputDir, options: { sampleRate, bitDepth } };
		const answer = await gigLoom.cuepoints.exportBundle(request);
		if (answer.ok) tellOfSongs(answer, request);
		else showNotice("error", title, t("cue.export.failed"), { detail: failureOf(answer) });
	} catch (error) {
		showNotice("error", title, t("cue.export.failed"), { detail: errorText(errorMessage(error)) });
	} finally {
		stopListening?.();
		update({ cuePointsSong: null });
	}
}

/** The bundle counts as much as it has audio: cues alone give the operator no track. */
function tellOfSongs(
	{ cuepoints, lightshow }: CuePointsExportResult,
	{ project, outputDir }: CuePointsExportPayload,
): void {
	const songs = cuepoints?.songs ?? [];
	const mixOf = ({ slotIndex }: CuePointsSongResult) => lightshow?.songResults[slotIndex];
	const silent = songs.filter(({ songWav }) => songWav === null);
	const cut = songs.filter(({ slotIndex, cueCount }) => {
		return cueCount < (project.songs[slotIndex]?.sections.length ?? 0);
	});
	const exported = songs.length - silent.length;
	// A speech between two songs has no audio, and needs none.
	const isWhole =
		exported > 0 && cut.length === 0 && silent.every((song) => mixOf(song)?.status === "skipped");
	const message = [
		exported > 0 ? t("cue.export.success", { n: exported }) : t("cue.export.failed"),
		silent.length > 0 && t("cue.export.silent", { songs: namesOf(silent) }),
		cut.length > 0 && t("cue.export.cut", { songs: namesOf(cut) }),
	];
	const reasons = silent.map((song) => {
		const mix = mixOf(song);
		return `${song.songName}: ${(mix && explainSong(mix)) ?? errorText(song.error ?? undefined)}`;
	});
	showNotice(isWhole ? "success" : "error", t("cue.export.title"), message.filter(Boolean).join(" "), {
		detail: reasons.join("\n") || null,
	});
	if (exported > 0) showFile(`${outputDir}/CuePoints`);
}

function namesOf(songs: readonly CuePointsSongResult[]): string {
	return songs.map(({ songName }) => songName).join(", ");
}
