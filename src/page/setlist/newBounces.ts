import { isBouncedAnew, takeNewBounces } from "../../planning/setlist/newBounces.ts";
import { filesOfSong, type SetlistStem, type StemFile } from "../../planning/setlist/setlistSong.ts";
import { gigLoom } from "../bridge.ts";
import { mutateSongs } from "../song/songCommands.ts";
import { state, update } from "../store.ts";
import { readHeaders } from "./stemImport.ts";

/** To be called when stems may have been bounced anew, or be gone: no program tells when that happens. */
export async function noticeNewBounces(): Promise<void> {
	const stems = state.songs.flatMap(filesOfSong).filter(({ path }) => path);
	const paths = stems.map(({ path }) => path);
	const request = { paths, projectPath: state.project.path };
	const answer = await gigLoom.lookAtFiles?.(request).catch(() => null);
	if (!answer || state.project.path !== request.projectPath) return;
	update({ missingStems: new Set(paths.filter((_, index) => answer[index] === null)) });
	const found = new Map(paths.map((path, index) => [path, answer[index]]));
	const files = new Map<string, StemFile>();
	for (const song of state.songs) {
		// Where the project's copies play in place of older stems, their click is as old, and has no copy.
		const isOld = song.stems.some(({ path }) => found.get(path) === "copied");
		for (const { path } of isOld ? song.stems : filesOfSong(song)) {
			const file = found.get(path);
			if (file && file !== "copied") files.set(path, file);
		}
	}
	const isBounced = (stem: SetlistStem) => {
		const file = files.get(stem.path);
		return file !== undefined && isBouncedAnew(stem, file);
	};
	const bounced = stems.filter(isBounced).map(({ path }) => path);
	const headers = await readHeaders(bounced, request.projectPath);
	// Stems that came just now, or that an older version saved, have no time yet.
	const isNew = (stem: SetlistStem) =>
		isBounced(stem) || (stem.fileModifiedMs === undefined && files.has(stem.path));
	mutateSongs(
		state.songs.filter((song) => filesOfSong(song).some(isNew)),
		(song) => takeNewBounces(song, files, headers),
	);
}
