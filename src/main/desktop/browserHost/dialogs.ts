import type { Choice, Message } from "../desktop.ts";
import { hostPushes, hostRequests } from "./hostProtocol.ts";
import type { PageServer, ServedPage } from "./pageServer.ts";

export interface Dialogs {
	choose(page: ServedPage, choice: Choice): Promise<string[]>;
	showMessage(page: ServedPage, message: Message): Promise<void>;
	/** The page saves first. False when it could not, and the user does not want to lose what has changed. */
	mayEnd(page: ServedPage): Promise<boolean>;
}

/** A browser has no dialogs that name paths, so the host's script in the page draws them. */
export function createDialogs(server: PageServer): Dialogs {
	const open = new Map<number, (answer: string[]) => void>();
	let lastDialog = 0;

	server.answer(hostRequests.answerDialog, ({ dialog, answer }) => {
		open.get(dialog)?.(answer);
		open.delete(dialog);
	});

	/** A page that goes away cancels its dialogs. */
	function ask(page: ServedPage, show: (dialog: number) => void): Promise<string[]> {
		lastDialog += 1;
		const dialog = lastDialog;
		return new Promise((resolve) => {
			open.set(dialog, resolve);
			page.onGone(() => resolve([]));
			show(dialog);
		});
	}

	return {
		choose: (page, choice) => ask(page, (dialog) => page.push(hostPushes.onChoose, { dialog, choice })),
		async showMessage(page, message) {
			await ask(page, (dialog) => page.push(hostPushes.onMessage, { dialog, message }));
		},
		async mayEnd(page) {
			const objections = await ask(page, (dialog) => page.push(hostPushes.onEnding, { dialog }));
			return objections.length === 0;
		},
	};
}
