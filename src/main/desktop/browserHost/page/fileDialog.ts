import { html, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { extOf, isAudioFile } from "../../../../core/text.ts";
import type { Choice } from "../../desktop.ts";
import type { FolderListing, ListedEntry, Place } from "../hostProtocol.ts";
import { dialogTexts } from "./dialogTexts.ts";
import { openOverlay } from "./overlay.ts";

interface Disk {
	listPlaces(): Promise<Place[]>;
	listFolder(path: string): Promise<FolderListing>;
	makeFolder(path: string): Promise<FolderListing>;
}

/** Where the user was last, for each subject. */
const LAST_FOLDERS = {
	stems: "gigloom.lastFolder",
	projects: "gigloom.lastProjectFolder",
	exports: "gigloom.lastExportFolder",
};

const PLACE_ICONS: Record<Place["kind"], string> = {
	home: "i-home",
	desktop: "i-screen",
	documents: "i-page",
	music: "i-note",
	downloads: "i-inbox",
	device: "i-disk",
};

const icon = (name: string) => html`<svg class="icon"><use href="#${name}"></use></svg>`;

/** The file dialog of a system, as far as choosing goes. Gives no path when the user cancels. */
export async function chooseFiles(choice: Choice, disk: Disk): Promise<string[]> {
	const texts = dialogTexts();
	const places = await disk.listPlaces();
	let listing = await firstFolder();
	let chosen: ListedEntry[] = [];
	/** A path that was asked for and leads to no folder. */
	let deadEnd: string | null = null;
	/** The folder that is shown, or will be once the disk has answered. */
	let here = listing.path;
	let entering = Promise.resolve();
	/** Which may want a new folder around them. */
	const isForNewFiles = choice.subject !== "stems" && !choice.files;

	return new Promise((resolve) => {
		const overlay = openOverlay(handleKey);
		draw();
		focusList();

		/** The arrow keys lead from there to the rows. */
		function focusList(): void {
			overlay.focus("[role=listbox]");
		}

		function finish(paths: string[]): void {
			overlay.close();
			const [path] = paths;
			const opensProject = choice.subject === "projects" && choice.files;
			if (path) {
				localStorage.setItem(LAST_FOLDERS[choice.subject], opensProject ? folderBeside(path) : listing.path);
			}
			resolve(paths);
		}

		function enter(path: string, look = disk.listFolder): void {
			entering = showFolder(fullPath(path), look);
		}

		/** A name alone is meant in the folder where the user is. */
		function fullPath(path: string): string {
			return /^([\\/]|[a-z]:)/i.test(path) ? path : `${here}/${path}`;
		}

		async function showFolder(path: string, look: Disk["listFolder"]): Promise<void> {
			here = path;
			const found = await look(path).catch(() => null);
			// A slow disk answers when the user has long gone on.
			if (here !== path) return;
			here = found?.path ?? listing.path;
			deadEnd = found ? null : path;
			listing = found ?? listing;
			chosen = [];
			draw();
			overlay.focus(found ? "[role=listbox]" : "header input");
		}

		/** Opens what is chosen: a folder is the answer where folders are wanted, else the way further down. */
		async function accept(): Promise<void> {
			// A click on the button can follow a typed path at once.
			await entering;
			if (deadEnd !== null) return;
			const [first] = chosen;
			if (!choice.folders && first?.isFolder) enter(first.path);
			else if (first) finish(chosen.map(({ path }) => path));
			else if (choice.folders) finish([listing.path]);
		}

		function choose(entry: ListedEntry, event: MouseEvent | KeyboardEvent): void {
			const together = choice.multiple && !entry.isFolder && !chosen[0]?.isFolder;
			if (together && event.shiftKey && chosen[0]) chosen = between(chosen[0], entry);
			else if (together && (event.ctrlKey || event.metaKey)) {
				chosen = chosen.includes(entry) ? chosen.filter((other) => other !== entry) : [...chosen, entry];
			} else chosen = [entry];
			draw();
		}

		function between(first: ListedEntry, last: ListedEntry): ListedEntry[] {
			const files = listing.entries.filter((entry) => !entry.isFolder && isWanted(entry));
			const [from = 0, to = 0] = [files.indexOf(first), files.indexOf(last)].sort((a, b) => a - b);
			const range = files.slice(from, to + 1);
			// The first one stays first: the next range starts there again.
			return [first, ...range.filter((entry) => entry !== first)];
		}

		function handleKey(event: KeyboardEvent): void {
			const { key, target } = event;
			if (key === "Escape") finish([]);
			const list = target instanceof HTMLElement && target.closest("[role=listbox]");
			if (!list) return;
			const rows = [...list.querySelectorAll<HTMLElement>("[role=option]:enabled")];
			const step = { ArrowDown: 1, ArrowUp: -1 }[key];
			if (step) {
				const row = rows[rows.indexOf(target) + step];
				row?.focus();
				row?.dispatchEvent(new MouseEvent("click", { shiftKey: event.shiftKey }));
			}
			const [folder] = chosen.filter(({ isFolder }) => isFolder);
			if (key === "ArrowRight" && folder) enter(folder.path);
			if (key === "ArrowLeft" && listing.parent) enter(listing.parent);
			if (key === "Enter") {
				// The row that the keyboard stands on is meant.
				if (target.ariaSelected === "false") target.click();
				accept();
			}
			if (step || key === "Enter") event.preventDefault();
		}

		function draw(): void {
			overlay.draw(html`
				<div class="dialog chooser" role="dialog" aria-label=${choice.words?.title ?? texts.open}>
					<nav>${places.map(placeButton)}</nav>
					<section>
						${choice.words && html`<h1 class="heading">${choice.words.title}</h1>`}
						<header class="group">
							<button
								class="button square"
								aria-label=${texts.up}
								?disabled=${listing.parent === null}
								@click=${() => enter(listing.parent ?? listing.path)}
							>${icon("i-up")}</button>
							<label class="field what">
								<input
									aria-label=${texts.path}
									spellcheck="false"
									.value=${deadEnd ?? listing.path}
									@change=${({ target }: { target: HTMLInputElement }) => enter(target.value)}
								>
							</label>
						</header>
						<div
							class="files"
							role="listbox"
							tabindex="-1"
							aria-label=${folderName(listing.path)}
							aria-multiselectable=${choice.multiple}
						>
							<p class="row note legend" aria-hidden="true">
								<span class="what">${texts.name}</span>
								<span class="cell">${texts.size}</span>
								<span class="cell">${texts.changed}</span>
							</p>
							${repeat(listing.entries.filter(isShown), ({ path }) => path, row)}
						</div>
						<footer class="group">
							${
								deadEnd === null
									? html`<span class="what soft cut">${summary()}</span>`
									: html`<span class="what" style="color: var(--bad)">${texts.deadEnd}</span>`
							}
							<button class="button" @click=${() => finish([])}>${texts.cancel}</button>
							${deadEnd !== null && isForNewFiles ? makeButton(deadEnd) : acceptButton()}
						</footer>
					</section>
				</div>
			`);
		}

		function isShown({ isFolder }: ListedEntry): boolean {
			return choice.files || isFolder;
		}

		function makeButton(path: string): TemplateResult {
			return html`
				<button class="button primary" @click=${() => enter(path, disk.makeFolder)}>${texts.makeFolder}</button>
			`;
		}

		function acceptButton(): TemplateResult {
			const namesFolder = choice.folders && chosen.every(({ isFolder }) => isFolder);
			return html`
				<button
					class="button primary"
					?disabled=${deadEnd !== null || (chosen.length === 0 && !choice.folders)}
					@click=${accept}
				>${choice.words?.button ?? (namesFolder ? texts.openFolder : texts.open)}</button>
			`;
		}

		function placeButton({ kind, name, path }: Place, index: number): TemplateResult {
			const firstDevice = kind === "device" && places[index - 1]?.kind !== "device";
			return html`
				${firstDevice ? html`<p class="row slim note">${texts.devices}</p>` : ""}
				<button class="tab" aria-pressed=${path === listing.path} @click=${() => enter(path)}>
					${icon(PLACE_ICONS[kind])}<span class="cut">${kind === "home" || kind === "device" ? name : texts[kind]}</span>
				</button>
			`;
		}

		function row(entry: ListedEntry): TemplateResult {
			const { name, path, isFolder, sizeBytes, modifiedMs } = entry;
			return html`
				<button
					class="row"
					role="option"
					aria-selected=${chosen.includes(entry)}
					?disabled=${!isWanted(entry)}
					@click=${(event: MouseEvent) => choose(entry, event)}
					@dblclick=${() => (isFolder ? enter(path) : accept())}
				>
					${icon(isFolder ? "i-folder" : isAudioFile(name) ? "i-wave" : "i-page")}
					<span class="what cut" title=${name}>${name}</span>
					<small class="cell">${isFolder ? "" : sizeText(sizeBytes)}</small>
					<small class="cell">${new Date(modifiedMs).toLocaleDateString(language(), SHORT_DATE)}</small>
				</button>
			`;
		}

		function summary(): string {
			const [first] = chosen;
			if (!first) return choice.folders ? folderName(listing.path) : "";
			if (chosen.length === 1) return first.isFolder ? first.name : texts.oneChosen;
			return texts.manyChosen.replace("{count}", String(chosen.length));
		}
	});

	/** The first filter decides; the others are for dialogs that can switch. */
	function isWanted({ isFolder, name }: ListedEntry): boolean {
		const extensions = choice.filters[0]?.extensions ?? ["*"];
		return isFolder || extensions.includes("*") || extensions.includes(extOf(name));
	}

	async function firstFolder(): Promise<FolderListing> {
		const music = places.find(({ kind }) => kind === "music")?.path;
		for (const path of [localStorage.getItem(LAST_FOLDERS[choice.subject]), music]) {
			const found = path && (await disk.listFolder(path).catch(() => null));
			if (found) return found;
		}
		return disk.listFolder(places[0]?.path ?? "/");
	}
}

/** Of a project's folder or file: a new project that is made next must not end up in this one. */
function folderBeside(project: string): string {
	return project.replace(/[\\/][^\\/]*([\\/]GigLoom[\\/][^\\/]*)?$/, "");
}

const SHORT_DATE = { day: "2-digit", month: "2-digit", year: "numeric" } as const;

function language(): string {
	return document.documentElement.lang;
}

function sizeText(bytes: number): string {
	const [unit, size] =
		bytes >= 1e9 ? ["gigabyte", 1e9] : bytes >= 1e6 ? ["megabyte", 1e6] : ["kilobyte", 1e3];
	return new Intl.NumberFormat(language(), { style: "unit", unit, maximumFractionDigits: 0 }).format(
		Math.ceil(bytes / size),
	);
}

function folderName(path: string): string {
	return path.split(/[/\\]/).findLast(Boolean) ?? path;
}
