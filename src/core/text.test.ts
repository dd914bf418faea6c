/*
 * Checks name comparison, extension handling and hashing against fixed samples, several of them in
 * scripts other than Latin.
 */
import { expect, test } from "vitest";
import {
	AUDIO_FILE_EXTENSIONS,
	extOf,
	hashString,
	isAudioFile,
	normalizeFileName,
	normalizeText,
} from "./text.ts";

test.each([
	[undefined, ""],
	["___", ""],
	["Über_Song--Final (Mix).WAV", "uber song final mix.wav"],
	["Straße, Smørrebrød, ÆTHER, Łódź", "strasse smorrebrod aether lodz"],
	["Café—Bar", "cafebar"],
	["Группа крови / Чайка", "группа крови чайка"],
	["ありがとう 강남스타일", "ありがとう 강남스타일"],
	["हिन्दी गीत ٣", "हिन्दी गीत ٣"],
	["❤️ ＬＯＶＥ ❤️", "love"],
])("%s is compared as '%s'", (text, expected) => {
	expect(normalizeText(text)).toBe(expected);
	// Text typed with separate combining marks has to compare equal to the composed form.
	expect(normalizeText(text?.normalize("NFD"))).toBe(expected);
});

test("file names lose one audio extension and no other", () => {
	expect(AUDIO_FILE_EXTENSIONS).toHaveLength(35);
	const names = ["Drums_01.wav", "Bass.AIFF", "a.wav.wav", "take 1.txt", ".wav"];
	// Only the last extension goes, so "a.wav.wav" keeps one, and ".wav" leaves an empty name.
	expect(names.map(normalizeFileName)).toEqual(["drums 01", "bass", "a.wav", "take 1.txt", ""]);
	expect(["noext", "Song.", "a/KICK.WAV"].map(extOf)).toEqual(["", "", "wav"]);
	// A bare "wav" has no dot, so extOf gives an empty string and the lookup fails.
	expect(["song.MID", "song.m4p", "wav"].map(isAudioFile)).toEqual([true, false, false]);
});

test("texts hash as 32-bit FNV-1a", () => {
	expect(["", "abc", 12].map(hashString)).toEqual(["811c9dc5", "1a47e90b", hashString("12")]);
});
