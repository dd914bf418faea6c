import { html, type TemplateResult } from "lit-html";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { t } from "../texts/texts.ts";
import { commitKey } from "./songCommands.ts";
import { songKeyText } from "./songTexts.ts";
import { MODES, NOTES } from "./songVocabulary.ts";

/** So that the piano stands still when the mode changes. */
const AS_WIDE_AS_MINOR = "min-width: 2.61em";

export function tabKey(song: SetlistSong): TemplateResult {
	const { note, mode } = songKeyParts(song);
	const isKnown = songKeyText(song) !== null;
	const readout = (text: string) =>
		html`<p class=${isKnown ? "readout" : "readout soft"} style=${AS_WIDE_AS_MINOR}>${text}</p>`;
	return html`
		<div class="body">
			<h2 class="heading">${t("key.heading")}</h2>
			<div class="panels" data-help="key-value">
				<div class="card panel what">
					<p class="note">NOTE</p>
					${readout(note)}
					<div class="piano" role="group" aria-label="NOTE">
						${NOTES.map(
							(key) => html`
								<button value=${key} aria-pressed=${isKnown && key === note} @click=${() => commitKey(key, mode)}>
									${key}
								</button>
							`,
						)}
					</div>
				</div>
				<div class="card panel">
					<p class="note">MODE</p>
					${readout(mode)}
					<div class="tabs" role="group" aria-label="MODE">
						${MODES.map(
							(name) => html`
								<button
									class="tab"
									aria-pressed=${isKnown && name === mode}
									@click=${() => commitKey(note, name)}
								>
									${name}
								</button>
							`,
						)}
					</div>
				</div>
			</div>
			<p class="note">${t("key.note")}</p>
		</div>
	`;
}

/** What the key choosers show. File names write keys in their own ways: "Bb minor", "C#m". */
export function songKeyParts({ key, keyNote, keyMode }: Pick<SetlistSong, "key" | "keyNote" | "keyMode">): {
	note: string;
	mode: "Major" | "Minor";
} {
	if (keyNote && keyMode) return { note: keyNote, mode: keyMode };
	const [, letter = "C", accidental, minor] = /^([A-G])([#b]?)\s*(m(?!aj))?/i.exec(key) ?? [];
	const semitones = accidental === "#" ? 1 : accidental === "b" ? -1 : 0;
	const index = NOTES.indexOf(letter.toUpperCase()) + semitones;
	return { note: NOTES.at(index % NOTES.length) ?? "C", mode: minor ? "Minor" : "Major" };
}
