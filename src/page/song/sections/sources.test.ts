import { expect, test } from "vitest";
import { createSetlistSong } from "../../../planning/setlist/setlistSong.ts";
import type { MasterMix } from "../../store.ts";
import { listSources, pickSource } from "./sources.ts";

const ready: MasterMix = { status: "ready", path: "/mix.wav" };

test.each<[string[], MasterMix | undefined, string[], string | null]>([
	[["Drums", "Bass"], ready, ["GIG LOOM Master", "Drums", "Bass"], "master"],
	[["Drums", "Master"], { status: "pending" }, ["GIG LOOM Master (mixing…)", "Drums", "Full Mix"], "1"],
	[["Keys", "Main Vocals"], { status: "failed", error: "" }, ["Keys", "Main Vocals"], "1"],
	[["Keys", "bass", "Keys", ""], undefined, ["Keys · 0.wav", "Bass", "Keys · 2.wav", "3.wav"], "0"],
	[[], { status: "skip" }, [], null],
])("of %j with the master %j one hears %j and begins with %s", (roles, master, labels, first) => {
	const stems = roles.map((role, index) => ({
		id: String(index),
		fileName: `${index}.wav`,
		path: `/${index}.wav`,
		role,
	}));
	const song = createSetlistSong({ stems });
	const sources = listSources(song, master);
	expect(sources.map(({ label }) => label)).toEqual(labels);
	expect(pickSource(song, sources)).toBe(first);
});
