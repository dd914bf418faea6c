import { expect, test } from "vitest";
import { FEATURE_CAPABILITY_KEYS, getFeatureCapabilitiesByCategory } from "./featureOverview.ts";

test("every feature has its category", () => {
	const counts = Object.entries(getFeatureCapabilitiesByCategory()).map(([category, features]) => [
		category,
		features.length,
	]);
	expect(FEATURE_CAPABILITY_KEYS).toHaveLength(46);
	expect(Object.fromEntries(counts)).toEqual({
		local: 16,
		ableton_als: 14,
		remote_m4l: 11,
		midi: 4,
		packaging: 1,
	});
});
