/** What the screens say beside the catalogue. */
export const MORE_TEXTS = {
	en: {
		"bpm.beats": "Beats",
		"bpm.beatValue": "Beat value",
		"stems.role": "Role",
		"import.noSongs.title": "No songs found",
		"import.noSongs.body":
			"There is no music among these files. GigLoom reads WAV, AIFF, FLAC, MP3 and more.",
	},
	de: {
		"bpm.beats": "Zählzeiten",
		"bpm.beatValue": "Notenwert",
		"stems.role": "Rolle",
		"import.noSongs.title": "Keine Songs gefunden",
		"import.noSongs.body":
			"Unter diesen Dateien ist keine Musik. GigLoom liest WAV, AIFF, FLAC, MP3 und weitere.",
	},
};
