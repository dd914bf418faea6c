/*
 * Inspects the working copy of a set and turns the findings into check rows, in the form that
 * recordFinalChecks takes. The integrity inspection and the device scan read the same file through
 * the same OpenSets. Whether the build wrote a new set decides if the rows on content and
 * structure count or are marked as not applicable.
 */
import { inspectFinalAlsIntegrity } from "../../../live-set/setIntegrity.ts";
import type { StagedBuild } from "../../set/buildStage.ts";
import { scanForbiddenDevicesInAls } from "../setScans.ts";
import { check, notRequired, type StageCheck } from "./acceptanceMatrix.ts";
import { checkTrackCounts } from "./structureRecords.ts";

const TRACKS_MISSING = "failed_gold_structure_missing";

/** The last look at a set before it takes the place of the old one. */
export function checkFinalSet(
	{ workingAlsPath, defaultAlsPath, sets }: Pick<StagedBuild, "workingAlsPath" | "defaultAlsPath" | "sets">,
	hasNewSet: boolean,
): StageCheck[] {
	// The default set is passed along for comparison: a working copy equal to it shows that no
	// writer has changed anything.
	const set = inspectFinalAlsIntegrity({ finalAlsPath: workingAlsPath, defaultAlsPath, sets });
	const missingTracks = set.missingRequiredGoldTracks.length;
	const starterTracks = set.defaultStarterTracksPresent.length;
	const { finalAlsForbiddenDeviceCount: devices } = scanForbiddenDevicesInAls(workingAlsPath, sets);
	const written = check(
		"finalFileEqualsDefault",
		false,
		set.finalFileEqualsDefault,
		"failed_writer_not_applied",
	);
	const structure = [
		...checkTrackCounts(set, TRACKS_MISSING),
		check("missingRequiredGoldTracks", 0, missingTracks, TRACKS_MISSING),
		check("defaultStarterTracksPresent", 0, starterTracks, "failed_default_starter_tracks_present"),
		check("gigLoomPrefixTrackCount", 0, set.gigLoomPrefixTrackCount, "failed_legacy_prefix_tracks_present"),
	];
	// The device check counts in both cases. Without a new set the other rows stay in the list,
	// with their failure codes cleared and a reason added, so the matrix still shows that they
	// were considered. The last two rows compare constants and record that the user's check in
	// Live is outstanding.
	return [
		check("finalAlsForbiddenDeviceCount", 0, devices, "failed_forbidden_device_present"),
		...(hasNewSet
			? [written, ...structure]
			: [
					notRequired(written, "analysis_only_no_final_write_required"),
					...structure.map((row) => notRequired(row, "analysis_only_no_structure_write_required")),
				]),
		check("manualVerifyRequired", true, true),
		check("verifiedByAbleton", false, false),
	];
}
