import { expect, test } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { gigLoom } from "../bridge.ts";
import { state, update } from "../store.ts";
import { noticeNewBounces } from "./newBounces.ts";

test.each([
	["beside last month's stems, in place of which copies play, is as old", "copied" as const, false],
	["beside the stems that play is a new one", { fileSizeBytes: 1, fileModifiedMs: 0 }, true],
])("another click %s", async (_, drums, isNew) => {
	const [stem, ownClick] = ["Drums", "Click"].map((role) => {
		return {
			id: role,
			fileName: `${role}.wav`,
			path: `/${role}.wav`,
			role,
			fileSizeBytes: 1,
			fileModifiedMs: 0,
		};
	});
	update({ songs: [createSetlistSong({ analysisSource: "audio", stems: stem && [stem], ownClick })] });
	gigLoom.lookAtFiles = async () => [drums, { fileSizeBytes: 2, fileModifiedMs: 0 }];
	await noticeNewBounces();
	expect(state.songs[0]?.analysisStale ?? false).toBe(isNew);
});
