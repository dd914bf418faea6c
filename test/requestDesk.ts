import type { PushChannel, RequestChannel } from "../src/main/bridge.ts";
import type { Desktop, Page } from "../src/main/desktop/desktop.ts";

/** Carries requests to their handlers, as JSON like every desktop shell, but without a window. */
export function createRequestDesk() {
	const handlers = new Map<string, (payload: string, page: Page) => unknown>();
	/** What the user chooses in the next dialogs, which are cancelled when nothing is left. */
	const choices: string[][] = [];
	const pushes: { channel: string; payload: unknown }[] = [];
	const page: Page = {
		id: "1",
		push: ({ channel }, payload) => pushes.push({ channel, payload }),
		choose: async () => choices.shift() ?? [],
		chooseTarget: async () => choices.shift()?.[0] ?? null,
	};
	const answer: Desktop["answer"] = ({ channel }, handler) => {
		handlers.set(channel, (payload, page) => handler(JSON.parse(payload), page));
	};
	return {
		answer,
		answers: ({ channel }: { channel: string }) => handlers.has(channel),
		choices,
		pushed: ({ channel }: PushChannel<never>) => pushes.filter((push) => push.channel === channel).length,
		async ask<Payload, Answer>(
			request: RequestChannel<Payload, Answer>,
			payload: Payload,
			tab = page.id,
		): Promise<Answer> {
			const asking = { ...page, id: tab };
			const value = await handlers.get(request.channel)?.(JSON.stringify(payload ?? {}), asking);
			return JSON.parse(JSON.stringify(value ?? null));
		},
	};
}
