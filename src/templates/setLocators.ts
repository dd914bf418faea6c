import { findTagBlocks, readAttrValue } from "../live-set/tagBlocks.ts";

/** Name and time of every arrangement locator, as the set's text has them. */
export function listSetLocators(setText: string): { name: string | undefined; time: string | undefined }[] {
	return Array.from(findTagBlocks(setText, "Locator"), ({ content }) => ({
		name: readAttrValue(content, "Name"),
		time: readAttrValue(content, "Time"),
	}));
}
