/*
 * Reads a track's parameters from the XML of a set, so that tests can compare them as short
 * strings.
 */
import { findTagBlock, findTagBlocks, readAttrValue } from "../src/live-set/tagBlocks.ts";

/** What moves a track's parameter, as "time:value"; undefined for one that stands still. */
export function readAutomation(track: string, parameter: string): string[] | undefined {
	// A parameter and its envelope are stored apart: the envelope's PointeeId repeats the Id of
	// the parameter's AutomationTarget.
	const target = readAttrValue(findTagBlock(track, parameter)?.content ?? "", "AutomationTarget", "Id");
	const envelopes = Array.from(findTagBlocks(track, "AutomationEnvelope"), ({ content }) => content);
	const envelope = envelopes.find((content) => readAttrValue(content, "PointeeId") === target);
	return envelope
		?.match(/Event [^>]*/g)
		?.map((event) => event.replace(/.*Time="([^"]*)" Value="([^"]*)".*/, "$1:$2"));
}

export function readManual(track: string, parameter: string): string | undefined {
	return readAttrValue(findTagBlock(track, parameter)?.content ?? "", "Manual");
}
