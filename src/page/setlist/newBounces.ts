import { isAnotherTime, takeNewBounces } from "../../planning/setlist/newBounces.ts";
import type { SetlistStem } from "../../planning/setlist/setlistSong.ts";
import { gigLoom } from "../bridge.ts";
import { mutateSong } from "../song/songCommands.ts";
import { state, update } from "../store.ts";
import { readHeaders } from "./stemImport.ts";

/** To be called when stems may have been bounced anew, or be gone: no program tells when that happens. */
export async function noticeNewBounces(): Promise<void> {
	const stems = state.songs.flatMap((song) => song.stems).filter(({ path }) => path);
	const sizes = await gigLoom.getFileSizes?.({ paths: stems.map(({ path }) => path) }).catch(() => null);
	await noticeMissingStems(stems.filter((_, index) => sizes?.[index] === null));
	const changed = stems.filter(({ fileSizeBytes, fileModifiedMs }, index) => {
		const now = sizes?.[index];
		return now && (now.size !== fileSizeBytes || isAnotherTime(now.modifiedMs, fileModifiedMs));
	});
	if (changed.length === 0) return;
	const files = await readHeaders(changed.map(({ path }) => path));
	const times = new Map(stems.map(({ path }, index) => [path, sizes?.[index]?.modifiedMs]));
	for (const { id, stems } of state.songs) {
		if (stems.some(({ path }) => files.has(path)))
			mutateSong(id, (song) => takeNewBounces(song, files, times));
	}
}

/** The project can have copies of them. */
async function noticeMissingStems(stems: readonly SetlistStem[]): Promise<void> {
	const request = { paths: stems.map(({ path }) => path), projectPath: state.project.path };
	const missing = stems.length > 0 ? await gigLoom.findMissingStems?.(request).catch(() => null) : [];
	if (missing && state.project.path === request.projectPath) update({ missingStems: new Set(missing) });
}
