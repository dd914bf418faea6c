/** What a window asks before its page goes away while work runs, or with changes that could not be saved. */
export const LOSS_QUESTION = {
	de: {
		title: "GigLoom ist noch nicht fertig",
		message:
			"Es läuft noch Arbeit, oder die letzten Änderungen sind nicht gesichert. Beides kann verloren gehen.",
		leave: "Trotzdem verlassen",
		stay: "Abbrechen",
	},
	en: {
		title: "GigLoom has not finished",
		message: "Work is still running, or the last changes are not saved. Either can be lost.",
		leave: "Leave Anyway",
		stay: "Cancel",
	},
};
