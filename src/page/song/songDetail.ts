import { html, type TemplateResult } from "lit-html";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import type { PageState } from "../store.ts";

export function songDetail(song: SetlistSong, _state: PageState): TemplateResult {
	return html`
		<header class="group head">
			<div class="what"><p class="note">Song</p><h1 class="title">${song.name}</h1></div>
		</header>
	`;
}
