import { expect, test } from "vitest";
import { readAttrValue } from "../../live-set/tagBlocks.ts";
import { buildLtcAudioClipXml } from "./ltcClipXml.ts";

test("a timecode clip is as long as its file and plays it untouched", () => {
	let id = 500;
	const clip = buildLtcAudioClipXml({
		filePath: "/Users/u/My Show/ä/ltc_01_01h.wav",
		relativePath: "ä/ltc_01_01h.wav",
		startBeat: 4,
		durationBeats: 424,
		durationSeconds: 212,
		fileSize: 20_352_044,
		allocId: () => id++,
		name: "LTC 01h \u2014 Opener",
	});
	const expected = {
		CurrentStart: "4",
		CurrentEnd: "428",
		LoopEnd: "212",
		RightTime: "212",
		Name: "LTC 01h \u2014 Opener",
		DefaultDuration: "10176000",
		DefaultSampleRate: "48000",
		LomId: "0",
		Fade: "false",
		BrowserContentPath: "userfolder:/Users#u:My%20Show:%C3%A4:ltc_01_01h.wav",
	};
	expect(Object.fromEntries(Object.keys(expected).map((name) => [name, readAttrValue(clip, name)]))).toEqual(
		expected,
	);
	expect(readAttrValue(clip, "AudioClip", "Id")).toBe("500");
});
