import { readFileSync } from "node:fs";
import { join } from "node:path";
import { applicationRoot } from "../services/applicationRoot.ts";
import type { builtInDonors } from "./builtInDonors.ts";

export type DonorFile =
	keyof typeof builtInDonors | "midi_device_group_donor.xml" | "midi_device_track_donor.xml";

const donors = new Map<DonorFile, string>();

/** The element that a file in assets/donors holds, read on first use. Throws while the file is missing. */
export function readDonor(file: DonorFile): string {
	const known = donors.get(file);
	if (known !== undefined) return known;
	const donor = readFileSync(join(applicationRoot, "assets/donors", file), "utf8").trim();
	donors.set(file, donor);
	return donor;
}
