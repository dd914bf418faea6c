/** Characters up to one of these, and whole entities. */
const textWithout = (end: string) => {
	const characters = `[^${end}<&]*`;
	return `${characters}(?:&(?:amp|quot|apos|lt|gt|#\\d+|#x[\\da-f]+);${characters})*`;
};
/** Values that hold quotation marks stand in apostrophes. */
const ATTRIBUTE = `\\s+[\\w.:-]+=(?:"${textWithout('"')}"|'${textWithout("'")}')`;

/** One tag, and the text before it, which is hardly ever more than blanks. */
const TAG = new RegExp(`${textWithout("")}<(/?)([\\w.:-]+)(?:${ATTRIBUTE})*\\s*(/?)>`, "iy");

const DECLARATION = /^<\?xml [^>]*\?>/;

/** Whether a text is a row of whole elements, as they may stand in a set, or a whole set. */
export function isWellFormed(text: string): boolean {
	const open: string[] = [];
	let end = DECLARATION.exec(text)?.[0].length ?? 0;
	TAG.lastIndex = end;
	for (let tag = TAG.exec(text); tag; tag = TAG.exec(text)) {
		const [, isClosing, name = "", isWhole] = tag;
		if (isClosing) {
			if (open.pop() !== name) return false;
		} else if (!isWhole) open.push(name);
		end = TAG.lastIndex;
	}
	return open.length === 0 && text.slice(end).trim() === "";
}
