import { beforeEach, expect, test } from "vitest";
import { createSetlistSong } from "../../../planning/setlist/setlistSong.ts";
import { state } from "../../store.ts";
import { followSectionsEditor } from "./openEditor.ts";
import { CLOSED_SECTIONS_EDITOR, type SectionsEditor } from "./sectionsEditor.ts";

const stems = ["Drums", "Backing Vocals"].map((role) => ({
	id: role,
	fileName: `${role}.wav`,
	path: `/${role}.wav`,
	role,
}));
const song = createSetlistSong({ stems });

beforeEach(() => {
	state.sectionsEditor = { ...CLOSED_SECTIONS_EDITOR };
	state.masterMixes = new Map([[song.id, { status: "pending" }]]);
});

test.each<[string, Partial<SectionsEditor>, string]>([
	["somebody who only looks", {}, "master"],
	["somebody who listens", { isPlaying: true }, "Backing Vocals"],
	["somebody who chose a stem", { sourceId: "Drums", isSourceChosen: true }, "Drums"],
])("when the mix is ready, %s gets it or keeps a stem", (_, user, source) => {
	followSectionsEditor(song);
	expect(state.sectionsEditor.sourceId).toBe("Backing Vocals");
	Object.assign(state.sectionsEditor, user);
	state.masterMixes.set(song.id, { status: "ready", path: "/mix.wav" });
	followSectionsEditor(song);
	expect(state.sectionsEditor.sourceId).toBe(source);
});
