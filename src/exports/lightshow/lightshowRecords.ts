import type { Message } from "../../core/messages.ts";
import type { SlotPlan, SongSlot } from "../../writers/timecode/slotPlanner.ts";
import type { MixMeta } from "../mixRecords.ts";

/** Files that the exports wrote carry the names of these members. */
export interface LightshowOptions {
	/** Where the first song's slot begins. */
	startTcHms: string;
	frameRate: number;
	/** Null: the number of songs decides. */
	slotMinutesOverride: number | null;
	targetSampleRate: number;
	targetBitDepth: number;
	targetPeakDbfs: number;
	gigloomVersion: string | null;
}

export interface LightshowSongResult extends SongSlot {
	/** Below the export's own folder. */
	relativePath: string;
	warnings: string[];
	ok: boolean;
	status: "exported" | "skipped" | "failed";
	skipReason?: SkipReason;
	mixMeta: MixMeta | null;
	/** Why there is no mix, or what it lacks. */
	faults: Message[];
	/** Why there is no mix. */
	error: string | null;
	hasOwnTimecode: boolean;
}

export type SkipReason = "no_musical_stems" | "silent_stems" | "empty_slot";

export interface LightshowManifest {
	/** No song failed. */
	ok: boolean;
	outputDir: string;
	songsDir: string | null;
	infoFiles: { txt: string; json: string; csv: string } | null;
	slotPlan: SlotPlan;
	songResults: LightshowSongResult[];
	/** Missing when the export broke off. */
	summary?: Record<LightshowSongResult["status"], number>;
	warnings: string[];
	/** Files in the bundle's folder that were no longer as an export wrote them, and are now in its "Backups". */
	backups: string[];
	error: string | null;
}
