/** What a window asks before it closes on changes that could not be saved. */
export const LOSS_QUESTION = {
	de: {
		title: "Das Projekt ist nicht gesichert",
		message: "Was sich seit dem letzten Sichern geändert hat, geht verloren.",
		leave: "Trotzdem beenden",
		stay: "Abbrechen",
	},
	en: {
		title: "The project is not saved",
		message: "What has changed since it was last saved will be lost.",
		leave: "Quit Anyway",
		stay: "Cancel",
	},
};
