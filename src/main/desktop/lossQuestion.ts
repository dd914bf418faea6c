/** What a window asks before it closes, or loads its page again, on unfinished work or changes that could not be saved. */
export const LOSS_QUESTION = {
	de: {
		title: "GigLoom ist noch nicht fertig",
		message:
			"Es arbeitet noch, oder die letzten Änderungen sind nicht gesichert. Das kann jetzt verloren gehen.",
		leave: "Trotzdem verlassen",
		stay: "Abbrechen",
	},
	en: {
		title: "GigLoom has not finished",
		message: "It is still at work, or the last changes are not saved. This can be lost now.",
		leave: "Leave Anyway",
		stay: "Cancel",
	},
};
