import { state, update } from "../store.ts";
import type { HELP_TEXTS } from "./helpTexts.ts";

/**
 * What an element's `data-help` can be. The texts are loaded when somebody asks for help, so nothing but their
 * type may be imported elsewhere.
 */
export type HelpKey = keyof (typeof HELP_TEXTS)["en"];

export interface HelpMode {
	texts: typeof HELP_TEXTS;
	/** Of the element under the pointer. */
	key: HelpKey | null;
}

/** The element that is explained. */
let marked: Element | null = null;

export async function toggleHelp(): Promise<void> {
	if (state.help) return endHelp();
	const { HELP_TEXTS: texts } = await import("./helpTexts.ts");
	update({ help: { texts, key: null }, statusOpen: false });
}

export function endHelp(): void {
	mark(null);
	update({ help: null });
}

/** The pointer or the keyboard's place has come to another element. */
export function explain({ target }: Event): void {
	if (!state.help) return;
	const { texts, key: shownKey } = state.help;
	const element = target instanceof Element ? target.closest<HTMLElement>("[data-help]") : null;
	const name = element?.dataset.help ?? "";
	const key = isHelpKey(name, texts) ? name : null;
	mark(element);
	if (key !== shownKey) update({ help: { texts, key } });
}

function isHelpKey(name: string, { en }: typeof HELP_TEXTS): name is HelpKey {
	return Object.hasOwn(en, name);
}

function mark(element: Element | null): void {
	if (element === marked) return;
	marked?.removeAttribute("data-helped");
	element?.setAttribute("data-helped", "");
	marked = element;
}
