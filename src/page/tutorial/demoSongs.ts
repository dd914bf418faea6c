import { createSetlistSong, type SetlistSong } from "../../planning/setlist/setlistSong.ts";

const SONGS = [
	{ name: "Neon Skyline", durationSeconds: 222, bpm: 124, key: "A Min" },
	{ name: "Golden Hour", durationSeconds: 245, bpm: 92, key: "C Maj" },
	{ name: "Afterglow", durationSeconds: 198, bpm: 128, key: "F# Min" },
	{ name: "Homebound", durationSeconds: 270, bpm: 76, key: "G Maj" },
];

/** Where in the song each one ends. */
const SECTIONS = [
	{ name: "Intro", end: 0.12, confidence: 0.8 },
	{ name: "Verse", end: 0.42, confidence: 0.85 },
	{ name: "Chorus", end: 0.7, confidence: 0.9 },
	{ name: "Bridge", end: 0.85, confidence: 0.75 },
	{ name: "Outro", end: 1, confidence: 0.7 },
];

const STEMS = [
	{ role: "Drums", file: "drums" },
	{ role: "Bass", file: "bass" },
	{ role: "Main Vocals", file: "vocals" },
	{ role: "Keys", file: "keys" },
];

/** A setlist with something to see on every screen. Its files do not exist. */
export function buildTutorialDemoSongs(): SetlistSong[] {
	let lastId = 0;
	const makeId = (kind: string) => {
		lastId += 1;
		return `${kind}_demo_${lastId}`;
	};
	return SONGS.map((song) => {
		const { name, durationSeconds } = song;
		const ends = SECTIONS.map(({ end }) => Math.round(durationSeconds * end));
		return createSetlistSong({
			...song,
			id: makeId("song"),
			bpmSource: "audio",
			sections: SECTIONS.map((section, index) => ({
				name: section.name,
				startSeconds: ends[index - 1] ?? 0,
				endSeconds: ends[index] ?? durationSeconds,
				confidence: section.confidence,
			})),
			stems: STEMS.map(({ role, file }) => ({
				id: makeId("stem"),
				fileName: `${name} - ${role}.wav`,
				path: `/Demo/${name}/${file}.wav`,
				role,
				sampleRate: 48_000,
				bitDepth: 24,
				channels: 2,
			})),
		});
	});
}
