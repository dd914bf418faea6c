import { basename } from "node:path";
import type { StemAssignment } from "../src/core/project/songModel.ts";

/** A song's drum stem as the page hands it to the build, unless the values say otherwise. */
export function assignStem(filePath: string, values: Partial<StemAssignment> = {}): StemAssignment {
	return {
		id: filePath,
		originalFileName: basename(filePath),
		filePath,
		assignedStemSlot: "Drums",
		detectedRole: "Drums",
		songName: null,
		readable: true,
		reviewStatus: "confirmed",
		stemCategory: "song",
		volumeDb: 0,
		muted: false,
		...values,
	};
}
