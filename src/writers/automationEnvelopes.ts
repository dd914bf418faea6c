import type { IdSource } from "../live-set/ids.ts";
import {
	appendToElement,
	findTagBlock,
	findTagBlocks,
	readAttrInt,
	readAttrValue,
	type TagBlock,
	writeAttrValue,
} from "../live-set/tagBlocks.ts";
import { cutsOf, type TextEdit } from "../live-set/textEdits.ts";
import { encodeLiveTimeSignature } from "../live-set/timeSignature.ts";
import { liveNumber } from "./donorValues.ts";

/** From this beat of the arrangement on, a parameter has this value. */
export interface AutomationStep {
	startBeat: number;
	value: number;
}

export interface AutomationEvent {
	time: number;
	value: number;
}

export type AutomationEventType = "FloatEvent" | "EnumEvent" | "BoolEvent";

/** Long before the arrangement: Live refuses an envelope that does not begin here. */
export const BOOT_TIME = -63_072_000;

export const DEFAULT_METER_TIMESIG_VALUE = encodeLiveTimeSignature(4, 4);

/** Two events on one beat make a jump; a single one would make Live draw a ramp. */
export function buildStepAutomationEvents(
	steps: readonly AutomationStep[],
	initialValue = 120,
): AutomationEvent[] {
	const events = [{ time: BOOT_TIME, value: initialValue }];
	let held = initialValue;
	const usable = steps.filter(({ startBeat, value }) => Number.isFinite(startBeat) && Number.isFinite(value));
	for (const { startBeat: time, value } of usable.sort((a, b) => a.startBeat - b.startBeat)) {
		events.push({ time, value: held }, { time, value });
		held = value;
	}
	return events;
}

/** Throws for an envelope that Live would refuse. */
export function buildAutomationEnvelopeXml({
	pointeeId,
	events,
	allocId,
	eventType = "FloatEvent",
}: {
	/** The `AutomationTarget` of the parameter. */
	pointeeId: number;
	events: readonly AutomationEvent[];
	allocId: IdSource;
	eventType?: AutomationEventType;
}): string {
	if (!Number.isFinite(pointeeId)) throw new Error("buildAutomationEnvelopeXml: pointeeId is required");
	if (events.length === 0) throw new Error("buildAutomationEnvelopeXml: events are required");
	const id = allocId();
	const eventsXml = events.map(({ time, value }) => {
		const written = eventType === "BoolEvent" ? value !== 0 : liveNumber(value);
		return `<${eventType} Id="${allocId()}" Time="${liveNumber(time)}" Value="${written}" />`;
	});
	return (
		`<AutomationEnvelope Id="${id}"><EnvelopeTarget><PointeeId Value="${pointeeId}" /></EnvelopeTarget>` +
		`<Automation><Events>${eventsXml.join("")}</Events><AutomationTransformViewState>` +
		'<IsTransformPending Value="false" /><TimeAndValueTransforms />' +
		"</AutomationTransformViewState></Automation></AutomationEnvelope>"
	);
}

/** The fader of a track, by the track's own text: its range tells it from the volumes of other parameters. */
export function volumeTargetId(track: string): number | null {
	const volumes = Array.from(findTagBlocks(mixerOf(track), "Volume"));
	const fader = volumes.find(
		({ content }) =>
			readAttrValue(content, "Min") === "0.0003162277571" && readAttrValue(content, "Max") === "1.99526238",
	);
	return targetId(fader ?? volumes[0]);
}

/** The switch that lets a track sound. */
export function speakerTargetId(track: string): number | null {
	return targetId(findTagBlock(mixerOf(track), "Speaker"));
}

function mixerOf(track: string): string {
	return findTagBlock(track, "Mixer")?.content ?? "";
}

function targetId(parameter: TagBlock | undefined): number | null {
	return (parameter && readAttrInt(parameter.content, "AutomationTarget", "Id")) ?? null;
}

/** What a parameter of the track's mixer stands at where no automation moves it. */
export function setManual(
	track: string,
	parameter: string,
	value: number | boolean,
	offset: number,
): TextEdit[] {
	const block = findTagBlock(track, parameter);
	if (!block) return [];
	const text = writeAttrValue(block.content, "Manual", value);
	return [{ start: offset + block.start, end: offset + block.end, text }];
}

/**
 * The edits that give a track new envelopes; `offset` is where the track begins in the text to edit. Live
 * follows only the first envelope of a parameter, so the old ones of the same parameters go. Give all
 * envelopes of a track at once. Without edits the track has no list of envelopes.
 */
export function envelopeEdits(track: string, envelopes: readonly string[], offset: number): TextEdit[] {
	const automation = findTagBlock(track, "AutomationEnvelopes");
	const list = automation && findTagBlock(automation.content, "Envelopes");
	if (!list) return [];
	const parameterOf = (envelope: string) => readAttrValue(envelope, "PointeeId");
	const parameters = new Set(envelopes.map(parameterOf));
	const replaced = Array.from(findTagBlocks(automation.content, "AutomationEnvelope")).filter(({ content }) =>
		parameters.has(parameterOf(content)),
	);
	const start = offset + automation.start;
	return [...cutsOf(replaced, start), appendToElement(list, envelopes.join(""), start)];
}
