import { expect, test } from "vitest";
import { detectStemRoleCanonical } from "./stemTaxonomy.ts";

test.each([
	["drums", "Bass Drum.wav, Kick 808.wav, Hi-Hat.wav, HiHat.AIFF, Ride.wav, Lead Drums"],
	["bass", "Synth Bass.wav, Double Bass.wav, 808.wav, Sub.wav, Bass 1.wav"],
	["background_vocals", "Vox Chops, Backing Vocals.wav, Backings.wav, hintergrundgesang"],
	["lead_vocal", "Vocals.wav, Song Lead Vox.wav, Main Keys.wav"],
	["instrumental", "Backing.wav, Backing_Track.wav, Synth Lead.wav"],
	["master", "Full Mix.wav, Song_Title_2024.wav, Song 1999.wav"],
	["cue", "Count-In.wav, Guide.wav, Ansage.wav"],
	["ltc", "Timecode 30fps.wav"],
	["click", "Click.WAV"],
	[null, "Override.wav, Subway.wav, Song Vocals.wav, Mix.wav, Harmony.wav, Song 2100.wav, Bass(1).wav, "],
])("%s: %s", (role, names) => {
	for (const name of names.split(", ")) expect([name, detectStemRoleCanonical(name)]).toEqual([name, role]);
});
