import { isBouncedAnew, takeNewBounces } from "../../planning/setlist/newBounces.ts";
import type { SetlistStem } from "../../planning/setlist/setlistSong.ts";
import { gigLoom } from "../bridge.ts";
import { mutateSongs } from "../song/songCommands.ts";
import { state, update } from "../store.ts";
import { readHeaders } from "./stemImport.ts";

/** To be called when stems may have been bounced anew, or be gone: no program tells when that happens. */
export async function noticeNewBounces(): Promise<void> {
	const stems = state.songs.flatMap((song) => song.stems).filter(({ path }) => path);
	const paths = stems.map(({ path }) => path);
	const request = { paths, projectPath: state.project.path };
	const answer = (await gigLoom.lookAtFiles?.(request).catch(() => null)) ?? [];
	await noticeMissingStems(stems.filter((_, index) => answer[index] === null));
	const files = new Map(paths.flatMap((path, index) => (answer[index] ? [[path, answer[index]]] : [])));
	const isBounced = (stem: SetlistStem) => {
		const file = files.get(stem.path);
		return file !== undefined && isBouncedAnew(stem, file);
	};
	const headers = await readHeaders(stems.filter(isBounced).map(({ path }) => path));
	// Stems that came just now, or that an older version saved, have no time yet.
	const isNew = (stem: SetlistStem) =>
		isBounced(stem) || (stem.fileModifiedMs === undefined && files.has(stem.path));
	mutateSongs(
		state.songs.filter((song) => song.stems.some(isNew)),
		(song) => takeNewBounces(song, files, headers),
	);
}

/** The project can have copies of them. */
async function noticeMissingStems(stems: readonly SetlistStem[]): Promise<void> {
	const request = { paths: stems.map(({ path }) => path), projectPath: state.project.path };
	const missing = stems.length > 0 ? await gigLoom.findMissingStems?.(request).catch(() => null) : [];
	if (missing && state.project.path === request.projectPath) update({ missingStems: new Set(missing) });
}
