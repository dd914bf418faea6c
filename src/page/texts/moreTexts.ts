/** What the screens say beside the catalogue. */
export const MORE_TEXTS = {
	en: {
		"bpm.beats": "Beats",
		"bpm.beatValue": "Beat value",
		"stems.role": "Role",
		"sec.type": "Type",
		"sidebar.newSlot": "New Slot",
		"song.remove.title": "Remove “{name}”?",
		"song.remove.text": "What you have set for this song goes with it. Its audio files stay where they are.",
		"question.cancel": "Cancel",
		"status.toDo": "What is still to do",
		"status.title": "Export status",
		"status.export": "Create Ableton project",
		"songgap.seconds": "{n} s at 120 BPM",
		"export.reveal.windows": "Show in Explorer",
		"export.reveal.other": "Show in Folder",
		"reveal.failed": "The system opened nothing",
		"import.noSongs.title": "No songs found",
		"import.noSongs.body":
			"There is no music among these files. GigLoom reads WAV, AIFF, FLAC, MP3 and more.",
		"import.noSongs.mac":
			"If there should be some, macOS may be keeping it back: see System Settings → Privacy & Security → Files & Folders.",
		"busy.title": "Not now",
		"busy.analysis": "The analysis is still running. Please try again when it has ended.",
		"busy.export": "The export is still running. Please try again when it has ended.",
		"open.failed": "Project not opened",
		"open.unreadable": "There is no GigLoom project in this place, or its file cannot be read.",
		"open.noFolder": "“{name}” has no folder yet",
		"open.choosePlace": "Its file was not in a project folder. Choose a location, and it gets one there.",
		"open.notSaved": "“{name}” is not saved",
		"open.checkFolder":
			"It stays open so that nothing is lost. Is its folder within reach, and is there room on the disk?",
		"disk.full": "There is no room left on the disk.",
		"disk.refused": "GigLoom may not write in this place.",
		"disk.noPlace": "Nothing can be stored in this place.",
		"export.notSaved":
			"The project could not be saved, so no set was made. Is its folder within reach, and is there room on the disk?",
		"export.folderTaken":
			"There already is a project “{name}” in this place, and it stays as it is. Choose another place, or rename this project first.",
	},
	de: {
		"bpm.beats": "Zählzeiten",
		"bpm.beatValue": "Notenwert",
		"stems.role": "Rolle",
		"sec.type": "Typ",
		"sidebar.newSlot": "Neuer Slot",
		"song.remove.title": "„{name}“ entfernen?",
		"song.remove.text":
			"Was du für diesen Song eingestellt hast, geht damit verloren. Seine Audiodateien bleiben, wo sie sind.",
		"question.cancel": "Abbrechen",
		"status.toDo": "Was noch zu tun ist",
		"status.title": "Export-Status",
		"status.export": "Ableton-Projekt erstellen",
		"songgap.seconds": "{n} s bei 120 BPM",
		"export.reveal.windows": "Im Explorer zeigen",
		"export.reveal.other": "Im Ordner zeigen",
		"reveal.failed": "Das System hat nichts geöffnet",
		"import.noSongs.title": "Keine Songs gefunden",
		"import.noSongs.body":
			"Unter diesen Dateien ist keine Musik. GigLoom liest WAV, AIFF, FLAC, MP3 und weitere.",
		"import.noSongs.mac":
			"Wenn doch welche da ist, hält macOS sie vielleicht zurück: siehe Systemeinstellungen → Datenschutz & Sicherheit → Dateien & Ordner.",
		"busy.title": "Gerade nicht möglich",
		"busy.analysis": "Die Analyse läuft noch. Bitte danach noch einmal versuchen.",
		"busy.export": "Der Export läuft noch. Bitte danach noch einmal versuchen.",
		"open.failed": "Projekt nicht geöffnet",
		"open.unreadable": "Hier liegt kein GigLoom-Projekt, oder seine Datei ist nicht lesbar.",
		"open.noFolder": "„{name}“ hat noch keinen Ordner",
		"open.choosePlace":
			"Die Datei lag in keinem Projektordner. Wähle einen Speicherort, dann bekommt das Projekt dort einen.",
		"open.notSaved": "„{name}“ ist nicht gesichert",
		"open.checkFolder":
			"Es bleibt offen, damit nichts verloren geht. Ist sein Ordner erreichbar und auf der Festplatte noch Platz?",
		"disk.full": "Auf der Festplatte ist kein Platz mehr.",
		"disk.refused": "GigLoom darf an diesem Ort nicht schreiben.",
		"disk.noPlace": "An diesem Ort lässt sich nichts ablegen.",
		"export.notSaved":
			"Das Projekt konnte nicht gesichert werden, deshalb ist kein Set entstanden. Ist sein Ordner erreichbar und auf der Festplatte noch Platz?",
		"export.folderTaken":
			"Hier liegt schon ein Projekt „{name}“, und es bleibt, wie es ist. Wähle einen anderen Ort oder benenne dieses Projekt vorher um.",
	},
};
