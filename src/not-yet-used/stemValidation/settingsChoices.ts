import {
	normalizeValidationSettings,
	type ValidationSettings,
	type ValidationSettingsInput,
} from "../../core/project/validationSettings.ts";

// Waits for a screen on which users choose how strictly stems are judged.

/** Every stem slot name that songs use; validation knows the shorter `STEM_SLOT_CATALOG`. */
export const STEM_SLOTS: readonly string[] = [
	"Drums",
	"Drums 2",
	"Bass",
	"Full Mix",
	"Backing Track",
	"Instrumental",
	"MidHighs",
	"Keys",
	"Guitars",
	"FX",
	"Video",
	"Backing Vocals",
	"Main Vocals",
	"Guide Vocals",
	"Click",
	"LTC",
	"Misc",
];

/** The stem slots that `recommendedStemSlots` and `requiredStemSlots` are chosen from. */
export const STEM_SLOT_CATALOG: readonly string[] = [
	"Drums",
	"Drums 2",
	"Bass",
	"MidHighs",
	"Keys",
	"Guitars",
	"FX",
	"Backing Vocals",
	"Main Vocals",
	"Guide Vocals",
	"Click",
	"LTC",
	"Misc",
];

export function getStemSlotCatalog(): string[] {
	return [...STEM_SLOT_CATALOG];
}

export function applyValidationSettingsUpdate(
	base?: ValidationSettingsInput | null,
	patch?: ValidationSettingsInput | null,
): ValidationSettings {
	return normalizeValidationSettings({ ...base, ...patch });
}
