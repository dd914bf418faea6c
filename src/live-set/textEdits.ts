/** Puts `text` where the characters from `start` up to `end` were; an insertion has `start` equal to `end`. */
export interface TextEdit {
	start: number;
	end: number;
	text: string;
}

/**
 * Applies any number of edits in one join: sets are too long to be rebuilt for every clip. All positions
 * are those of the given text. Insertions at one place keep their order; a cut or replacement that comes twice
 * is made once.
 */
export function applyEdits(text: string, edits: readonly TextEdit[]): string {
	const pieces: string[] = [];
	let position = 0;
	let last: TextEdit | null = null;
	for (const edit of edits.toSorted((a, b) => a.start - b.start || a.end - b.end)) {
		if (edit.start < position && last && isSameEdit(edit, last)) continue;
		if (edit.start < position) throw new Error(`Two edits of the set overlap at character ${edit.start}.`);
		pieces.push(text.slice(position, edit.start), edit.text);
		position = edit.end;
		last = edit;
	}
	pieces.push(text.slice(position));
	return pieces.join("");
}

function isSameEdit(a: TextEdit, b: TextEdit): boolean {
	return a.start === b.start && a.end === b.end && a.text === b.text;
}

/**
 * Removes these stretches of a text; those that lie in another one go with it. `offset` is where the text in
 * which they were found begins in the text to edit.
 */
export function cutsOf(spans: Iterable<{ start: number; end: number }>, offset = 0): TextEdit[] {
	const cuts: TextEdit[] = [];
	for (const { start, end } of Array.from(spans).sort((a, b) => a.start - b.start || b.end - a.end)) {
		const cutEnd = offset + end;
		if (cutEnd > (cuts.at(-1)?.end ?? 0)) cuts.push({ start: offset + start, end: cutEnd, text: "" });
	}
	return cuts;
}

/** What `text.replace(pattern, replacement)` would do, to be applied together with other edits. */
export function replacementsOf(
	text: string,
	pattern: RegExp,
	replacement: (match: RegExpExecArray) => string,
): TextEdit[] {
	return Array.from(text.matchAll(pattern), (match) => {
		return { start: match.index, end: match.index + match[0].length, text: replacement(match) };
	});
}
