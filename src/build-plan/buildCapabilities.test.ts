import { expect, test } from "vitest";
import { buildPlanCapabilitiesFromFeatureTruth } from "./buildCapabilities.ts";

test("every capability of a plan follows a feature of the table", () => {
	const capabilities = Object.values(buildPlanCapabilitiesFromFeatureTruth());
	expect(capabilities).toHaveLength(14);
	expect(capabilities.filter(({ supported, reason }) => supported === "planned" || !reason)).toEqual([]);
});
