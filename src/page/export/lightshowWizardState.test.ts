import { expect, test } from "vitest";
import {
	canProceedFromStep,
	computePlanFromState,
	createInitialState,
	departuresFromSet,
	type LightshowWizardState,
	STEP_INDEX,
	setFrameRate,
	setStartTc,
} from "./lightshowWizardState.ts";

function wizardFor(songCount: number, entries: Partial<LightshowWizardState> = {}): LightshowWizardState {
	const songs = Array.from({ length: songCount }, (_, index) => {
		const song = { durationSeconds: 0, stems: [], sections: [], hasOwnTimecode: false };
		return { id: String(index), name: `Song ${index + 1}`, ...song };
	});
	return { ...createInitialState(songCount, songs), ...entries };
}

test.each([
	[3, { currentStep: STEP_INDEX.tc, startTcHms: "01:00:00:29" }, true],
	[3, { currentStep: STEP_INDEX.tc, startTcHms: "01:00:00:25", frameRate: 25 }, false],
	[24, { currentStep: STEP_INDEX.preview }, true],
	[24, { currentStep: STEP_INDEX.preview, slotMinutesOverride: 60 }, false],
	[96, { currentStep: STEP_INDEX.preview }, false],
	[3, { currentStep: STEP_INDEX.output }, false],
	[3, { currentStep: STEP_INDEX.output, outputDir: "/desk" }, true],
] as const)("%d songs with %j can go on: %s", (songCount, entries, expected) => {
	expect(canProceedFromStep(wizardFor(songCount, entries))).toBe(expected);
});

test("a start stays as long as the frame rate has it", () => {
	const wizard = wizardFor(3, { startTcHms: "02:00:00:24" });
	expect(setFrameRate(wizard, 25).startTcHms).toBe("02:00:00:24");
	expect(setFrameRate(wizard, 24).startTcHms).toBe("01:00:00:00");
});

test("a start that cannot be gives the reason, and the one before it stays", () => {
	const wizard = setStartTc(wizardFor(3, { frameRate: 25 }), " 02:00:00:24 ");
	expect(wizard).toMatchObject({ startTcHms: "02:00:00:24", error: null });
	const refused = setStartTc(wizard, "02:00:00:25");
	const error = "Invalid start TC. Format HH:MM:SS:FF (FF < 25 at 25 fps).";
	expect(refused).toMatchObject({ startTcHms: "02:00:00:24", error });
	expect(setFrameRate(refused, "29.97")).toMatchObject({ startTcHms: "02:00:00:24", error: null });
});

test("what the set has otherwise is named", () => {
	const departures = (entries: Partial<LightshowWizardState>) =>
		departuresFromSet(computePlanFromState(wizardFor(3, entries)), 30);
	expect(departures({ startTcHms: "1:0:0:0", slotMinutesOverride: 60 })).toEqual({});
	expect(departures({ frameRate: 29.97, slotMinutesOverride: 15 })).toEqual({
		frameRate: 30,
		slotMinutes: 60,
	});
	expect(departures({ startTcHms: "00:00:00:00" })).toEqual({ start: "01:00:00:00" });
});
