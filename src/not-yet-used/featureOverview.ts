import {
	type CapabilityCategory,
	FEATURE_CAPABILITIES,
	type FeatureCapability,
} from "../build-plan/buildCapabilities.ts";

// Waits for a screen that tells how far each feature has come.

export const FEATURE_CAPABILITY_KEYS: readonly string[] = [...FEATURE_CAPABILITIES.keys()];

export function getFeatureCapabilities(): ReadonlyMap<string, FeatureCapability> {
	return FEATURE_CAPABILITIES;
}

export function getFeatureCapabilitiesByCategory(): Record<CapabilityCategory, FeatureCapability[]> {
	const ofCategory = (wanted: CapabilityCategory) =>
		[...FEATURE_CAPABILITIES.values()].filter(({ category }) => category === wanted);
	return {
		local: ofCategory("local"),
		ableton_als: ofCategory("ableton_als"),
		remote_m4l: ofCategory("remote_m4l"),
		midi: ofCategory("midi"),
		packaging: ofCategory("packaging"),
	};
}
