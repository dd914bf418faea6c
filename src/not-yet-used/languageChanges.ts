import type { Language } from "../core/language.ts";
import { subscribe } from "../page/store.ts";
import { getLang } from "../page/texts/texts.ts";

/** For texts outside the page's one template, which is drawn anew by itself. Returns the function that ends it. */
export function onLangChange(listener: (language: Language) => void): () => void {
	let known = getLang();
	return subscribe(() => {
		if (getLang() === known) return;
		known = getLang();
		listener(known);
	});
}
