const ATTRIBUTE = /\s+[\w.:-]+="[^"<&]*(?:&(?:amp|quot|apos|lt|gt|#\d+|#x[\da-f]+);[^"<&]*)*"/;

/** One tag, and the blanks before it. Hardly any of Live's elements holds a text. */
const TAG = new RegExp(`\\s*<(/?)([\\w.:-]+)(?:${ATTRIBUTE.source})*\\s*(/?)>`, "iy");

/** Whether a text is a row of whole elements, as they may stand in a set. */
export function isWellFormed(text: string): boolean {
	const open: string[] = [];
	TAG.lastIndex = 0;
	let end = 0;
	for (let tag = TAG.exec(text); tag; tag = TAG.exec(text)) {
		const [, isClosing, name = "", isWhole] = tag;
		if (isClosing) {
			if (open.pop() !== name) return false;
		} else if (!isWhole) open.push(name);
		end = TAG.lastIndex;
	}
	return open.length === 0 && text.slice(end).trim() === "";
}
