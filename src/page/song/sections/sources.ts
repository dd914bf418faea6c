import type { SetlistSong, SetlistStem } from "../../../planning/setlist/setlistSong.ts";
import type { MasterMix } from "../../store.ts";
import { t } from "../../texts/texts.ts";
import { roleName } from "../songVocabulary.ts";

const MASTER_ID = "master";

/** A stem, or the master of all of them. */
export interface Source {
	id: string;
	label: string;
	/** Null while the master is being mixed. */
	path: string | null;
}

/** What can be heard of a song: its master, when there is one, and its stems. */
export function listSources(song: SetlistSong, master: MasterMix | undefined): Source[] {
	const stems = song.stems.map((stem) => ({
		id: stem.id,
		label: stemLabel(stem, song),
		path: stem.path || null,
	}));
	switch (master?.status) {
		case "ready":
			return [{ id: MASTER_ID, label: t("sec.master"), path: master.path }, ...stems];
		case "pending":
			return [{ id: MASTER_ID, label: t("sec.masterMixing"), path: null }, ...stems];
		default:
			return stems;
	}
}

/** Stems of one role are told apart by their files. */
function stemLabel({ role, fileName }: SetlistStem, { stems }: SetlistSong): string {
	if (!role) return fileName || "Stem";
	const name = roleName(role);
	const label = name.charAt(0).toUpperCase() + name.slice(1);
	const isOnly = stems.filter((stem) => roleName(stem.role) === name).length === 1;
	return isOnly ? label : `${label} · ${fileName}`;
}

/** In which the song is recognised best. */
export function pickSource({ stems }: SetlistSong, sources: readonly Source[]): string | null {
	const master = sources.find(({ id, path }) => id === MASTER_ID && path);
	const byRole = (words: RegExp) => stems.find(({ role }) => words.test(role));
	const best = master ?? byRole(/master|mix|full|instrumental/i) ?? byRole(/vocal|lead/i) ?? stems[0];
	return best?.id ?? null;
}
