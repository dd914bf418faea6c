import { expect, test } from "vitest";
import {
	canProceedFromStep,
	computePlanFromState,
	createInitialState,
	departuresFromSet,
	type LightshowWizardState,
	setFrameRate,
} from "./lightshowWizardState.ts";

function wizardFor(songCount: number, entries: Partial<LightshowWizardState> = {}): LightshowWizardState {
	const songs = Array.from({ length: songCount }, (_, index) => {
		const song = { durationSeconds: 0, stems: [], sections: [], hasOwnTimecode: false };
		return { id: String(index), name: `Song ${index + 1}`, ...song };
	});
	const format = { frameRate: 30, targetSampleRate: 48000, targetBitDepth: 24 };
	return { ...createInitialState({ songs }, format), ...entries };
}

test.each([
	[3, { step: "tc", startTcHms: "01:00:00:29" }, true],
	[3, { step: "tc", startTcHms: "01:00:00:25", frameRate: 25 }, false],
	[24, { step: "preview" }, true],
	[24, { step: "preview", slotMinutesOverride: 60 }, false],
	[96, { step: "preview" }, false],
	[3, { step: "output" }, false],
	[3, { step: "output", outputDir: "/desk" }, true],
] as const)("%d songs with %j can go on: %s", (songCount, entries, expected) => {
	expect(canProceedFromStep(wizardFor(songCount, entries))).toBe(expected);
});

test("a start stays as long as the frame rate has it", () => {
	const wizard = wizardFor(3, { startTcHms: "02:00:00:24" });
	expect(setFrameRate(wizard, 25).startTcHms).toBe("02:00:00:24");
	expect(setFrameRate(wizard, 24).startTcHms).toBe("01:00:00:00");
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
