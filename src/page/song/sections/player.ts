import { gigLoom } from "../../bridge.ts";
import { state, updateSectionsEditor } from "../../store.ts";
import { showPlayhead } from "./timelineMotion.ts";

/** The page's one player. It is no part of what is drawn, so edits do not stop the music. */
let player: HTMLAudioElement | null = null;
/** The file that should be heard, and the one that the player has, with its address. */
let chosenPath: string | null = null;
let loadedPath: string | null = null;
let loadedUrl: string | null = null;
let frame = 0;

/** Asked when it is needed: by itself the player tells its position only every quarter of a second. */
export function playheadSeconds(): number {
	const { sectionsEditor } = state;
	if (player && loadedPath === chosenPath && !player.paused && !player.ended) {
		sectionsEditor.playheadSeconds = player.currentTime;
	}
	return sectionsEditor.playheadSeconds;
}

export function movePlayhead(seconds: number): void {
	state.sectionsEditor.playheadSeconds = seconds;
	if (player && loadedPath) player.currentTime = seconds;
	showPlayhead(seconds);
}

/**
 * Goes on where the last file was, playing or not. Null: there is nothing to hear. Gives whether there is a new
 * file, be it in the place of an old one.
 */
export async function loadSource(path: string | null): Promise<boolean> {
	chosenPath = path;
	if (path === null) {
		unload();
		return false;
	}
	const url = await mediaUrl(path);
	if (!url || path !== chosenPath || url === loadedUrl) return false;
	player ??= createPlayer();
	player.src = url;
	player.currentTime = state.sectionsEditor.playheadSeconds;
	loadedPath = path;
	loadedUrl = url;
	if (state.sectionsEditor.isPlaying) play(player);
	return true;
}

function unload(): void {
	state.sectionsEditor.isPlaying = false;
	loadedPath = loadedUrl = null;
	player?.pause();
	player?.removeAttribute("src");
}

/**
 * The address changes with the file, or the browser would play what it has kept of the last one. Null where
 * the page is opened without the application.
 */
export async function mediaUrl(path: string): Promise<string | null> {
	const version = await mediaVersion(path);
	const url = gigLoom.getStemMediaUrl?.(path);
	return url ? `${url}&version=${version}` : null;
}

/** Nothing where the file is gone. It is not served then, and there is no sound. */
export async function mediaVersion(path: string): Promise<string | undefined> {
	const request = { paths: [path], projectPath: state.project.path };
	const answer = await gigLoom.registerMediaPaths?.(request).catch(() => null);
	return answer?.versions[path];
}

/** A file that is still being loaded begins as soon as it can. */
export function togglePlay(): void {
	if (!chosenPath) return;
	const isPlaying = !state.sectionsEditor.isPlaying;
	updateSectionsEditor({ isPlaying });
	if (!player || loadedPath !== chosenPath) return;
	if (isPlaying) play(player);
	else player.pause();
}

function play(audio: HTMLAudioElement): void {
	cancelAnimationFrame(frame);
	audio.play().then(followMusic, ({ name }: Error) => {
		// Otherwise another file has taken its place.
		if (name !== "AbortError") updateSectionsEditor({ isPlaying: false });
	});
}

function followMusic(): void {
	if (!player || player.paused) return;
	showPlayhead(playheadSeconds());
	frame = requestAnimationFrame(followMusic);
}

function createPlayer(): HTMLAudioElement {
	const audio = new Audio();
	audio.addEventListener("loadedmetadata", () => updateSectionsEditor({ sourceSeconds: audio.duration }));
	// The music ends by itself, and keyboards have keys for it.
	for (const event of ["play", "pause"]) {
		audio.addEventListener(event, () => updateSectionsEditor({ isPlaying: !audio.paused }));
	}
	return audio;
}
