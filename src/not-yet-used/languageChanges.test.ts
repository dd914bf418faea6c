import { expect, test } from "vitest";
import { emit } from "../page/store.ts";
import { setLang } from "../page/texts/texts.ts";
import { onLangChange } from "./languageChanges.ts";

test("a listener is told of each change of the language until it ends", () => {
	const heard: string[] = [];
	const choose = (language: "de" | "en") => {
		setLang(language);
		emit();
	};
	choose("en");
	const stop = onLangChange((language) => heard.push(language));
	choose("en");
	choose("de");
	emit();
	stop();
	choose("en");
	expect(heard).toEqual(["de"]);
});
