import { html, nothing, render, type TemplateResult } from "lit-html";
import type { MenuPlace, ShownMenu } from "../hostProtocol.ts";
import { isPressed, keysText } from "./menuKeys.ts";

type Entry = NonNullable<ShownMenu["entries"][number]>;

/**
 * The application's menu, in the title bar. The keyboard's focus never comes here, so a text field keeps its
 * own, with its selection, for whatever the menu then does to it.
 */
export function createMenuBar(tellChoice: (choice: MenuPlace & { byKey: boolean }) => void) {
	const bar = document.createElement("nav");
	bar.className = "menubar";
	bar.role = "menubar";
	/** What the arrow keys lead to, for screen readers: the focus, which they follow, stays in the page. */
	const spoken = document.createElement("output");
	spoken.style.cssText = "position: fixed; clip-path: inset(50%)";
	let menus: ShownMenu[] = [];
	/** Minus one: closed. */
	let openMenu = -1;
	/** Minus one: none. */
	let current = -1;

	new ResizeObserver(() => {
		document.documentElement.style.setProperty("--menubar", `${bar.offsetWidth}px`);
	}).observe(bar);
	bar.addEventListener("mousedown", (event) => event.preventDefault());
	addEventListener("mousedown", ({ target }) => {
		if (!(target instanceof Node && bar.contains(target))) open(-1);
	});
	addEventListener("blur", () => open(-1));
	// First of all while it is open, and last when it is closed: the page has keys of its own.
	addEventListener("keydown", steer, { capture: true });
	addEventListener("keydown", chooseByKeys);

	function show(given: ShownMenu[]): void {
		menus = given;
		if (!bar.isConnected) document.body.append(bar, spoken);
		draw();
	}

	function open(menu: number, entry = -1): void {
		if (menu === openMenu && entry === current) return;
		openMenu = menu;
		current = entry;
		draw();
	}

	function choose(entry: number): void {
		const place = { menu: openMenu, entry, byKey: false };
		open(-1);
		tellChoice(place);
	}

	function steer(event: KeyboardEvent): void {
		const { key } = event;
		// A dialog over the page lets no key through to here, and the browser has its own for some of them.
		if (bar.inert) chooseByKeys(event);
		if (bar.inert || (openMenu < 0 && key !== "F10")) return;
		event.preventDefault();
		event.stopImmediatePropagation();
		const entries = menus[openMenu]?.entries ?? [];
		const places = entries.flatMap((entry, place) => (entry ? [place] : []));
		const at = places.indexOf(current);
		const goTo = (index: number) => open(openMenu, places.at(index % places.length));
		const openNext = (delta: number) => open((openMenu + delta + menus.length) % menus.length, 0);
		if (openMenu < 0) open(0, 0);
		else if (key === "ArrowDown") goTo(at + 1);
		else if (key === "ArrowUp") goTo(at < 0 ? -1 : at - 1);
		else if (key === "Home") goTo(0);
		else if (key === "End") goTo(-1);
		else if (key === "ArrowRight") openNext(1);
		else if (key === "ArrowLeft") openNext(-1);
		else if (key === "Enter" || key === " ") current < 0 ? goTo(0) : choose(current);
		else if (["Escape", "Tab", "F10"].includes(key)) open(-1);
		else {
			// The next one with this letter.
			const isMeant = (place: number) => entries[place]?.label.toLowerCase().startsWith(key.toLowerCase());
			const found = [...places.slice(at + 1), ...places].find(isMeant);
			if (found !== undefined) open(openMenu, found);
		}
	}

	function chooseByKeys(event: KeyboardEvent): void {
		if (event.defaultPrevented) return;
		for (const [menu, { entries }] of menus.entries()) {
			const entry = entries.findIndex((one) => one?.keys && isPressed(one.keys, event));
			const chosen = entries[entry];
			if (!chosen) continue;
			// The browser's own keys edit a text; its others would save, print or close this page.
			if (isForText(chosen)) return;
			if (!MOVES_IN_TEXT.includes(event.key)) event.preventDefault();
			if (!event.repeat && !bar.inert) tellChoice({ menu, entry, byKey: true });
			return;
		}
	}

	function draw(): void {
		render(menus.map(menuTitle), bar);
		const { label, entries } = menus[openMenu] ?? {};
		spoken.value = [label, entries?.[current]?.label].filter(Boolean).join(": ");
	}

	function menuTitle({ label, entries }: ShownMenu, menu: number): TemplateResult {
		const isOpen = menu === openMenu;
		return html`
			<div>
				<button
					class="tab"
					role="menuitem"
					tabindex="-1"
					aria-haspopup="menu"
					aria-expanded=${isOpen}
					@mousedown=${() => open(isOpen ? -1 : menu)}
					@mouseenter=${() => openMenu >= 0 && !isOpen && open(menu)}
				>${label}</button>
				${isOpen ? html`<div class="menu" role="menu">${entries.map(menuEntry)}</div>` : nothing}
			</div>
		`;
	}

	function menuEntry(entry: Entry | null, place: number): TemplateResult {
		if (!entry) return html`<hr>`;
		const { label, keys, isTicked } = entry;
		return html`
			<button
				role=${isTicked === null ? "menuitem" : "menuitemradio"}
				tabindex="-1"
				aria-checked=${isTicked ?? nothing}
				aria-current=${place === current}
				@mousemove=${() => open(openMenu, place)}
				@mouseleave=${() => open(openMenu)}
				@mouseup=${() => choose(place)}
			>
				${isTicked ? html`<svg class="icon"><use href="#i-check"></use></svg>` : nothing}
				<span class="what">${label}</span>${keys && html`<kbd>${keysText(keys)}</kbd>`}
			</button>
		`;
	}

	return { show };
}

/** With Ctrl or Cmd, these move and delete in a text, if the keyboard is in one. */
const MOVES_IN_TEXT = ["Backspace", "ArrowUp", "ArrowDown"];

function isForText({ role }: Entry): boolean {
	return role !== null && ["undo", "redo", "cut", "copy", "paste", "selectAll"].includes(role);
}
