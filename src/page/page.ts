import { html, render } from "lit-html";
import type { GigLoom } from "../main/bridge.ts";

/** Stands in for the page: audio files that are chosen or dropped can be heard. */
function draw(gigLoom: GigLoom, paths: string[] = []): void {
	const show = async (chosen: string[]) => {
		await gigLoom.registerMediaPaths(chosen);
		draw(gigLoom, chosen);
	};
	const drop = async (event: DragEvent) => {
		event.preventDefault();
		show(await Promise.all([...(event.dataTransfer?.files ?? [])].map(gigLoom.getPathForFile)));
	};
	const player = (path: string) =>
		html`<p>${path}</p><audio controls src=${gigLoom.getStemMediaUrl(path)}></audio>`;
	render(
		html`
			<div class="window" @dragover=${(event: Event) => event.preventDefault()} @drop=${drop}>
				<header class="titlebar soft">GigLoom</header>
				<aside class="sidebar">
					<button class="button" @click=${async () => show(await gigLoom.selectFiles())}>Choose files</button>
					<button class="button" @click=${async () => show([(await gigLoom.selectFolder()) ?? ""])}>
						Choose folder
					</button>
				</aside>
				<section class="pane">${paths.map(player)}</section>
			</div>
		`,
		document.querySelector("main") ?? document.body,
	);
}

if (window.gigLoom) draw(window.gigLoom);
