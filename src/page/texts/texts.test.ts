import { afterEach, expect, test } from "vitest";
import english from "./english.json";
import german from "./german.json";
import { MORE_TEXTS } from "./moreTexts.ts";
import { setLang, t, tExact } from "./texts.ts";

afterEach(() => setLang("en"));

test("both languages have the same texts with the same placeholders", () => {
	const shape = (texts: Record<string, string>) =>
		Object.entries(texts).map(([key, text]) => [key, text.match(/\{\w+\}|\n/g)?.toSorted()]);
	expect(shape(german)).toEqual(shape(english));
	expect(shape(MORE_TEXTS.de)).toEqual(shape(MORE_TEXTS.en));
});

test("fills placeholders with whatever songs are called", () => {
	const values = { name: "{missing} $& 24", missing: "BPM" };
	expect(t("status.songMissing", values)).toBe("“{missing} $& 24” — set BPM");
	expect(t("sec.count", { other: 3 })).toBe("{n} sections");
	setLang("de");
	expect(t("status.songMissing", values)).toBe("„{missing} $& 24“ — BPM setzen");
});

test("a code without a text has none", () => {
	expect(tExact("export.stage.stems.title")).toBe("Copying stems…");
	expect(tExact("export.stage.constructor.title")).toBeUndefined();
	expect(tExact("constructor")).toBeUndefined();
});
