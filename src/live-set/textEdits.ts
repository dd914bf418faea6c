/** Puts `text` where the characters from `start` up to `end` were; an insertion has `start` equal to `end`. */
export interface TextEdit {
	start: number;
	end: number;
	text: string;
}

/**
 * Applies any number of edits in one join: sets are too long to be rebuilt for every clip. All positions
 * are those of the given text. Insertions at one place keep their order.
 */
export function applyEdits(text: string, edits: readonly TextEdit[]): string {
	const pieces: string[] = [];
	let position = 0;
	for (const edit of edits.toSorted((a, b) => a.start - b.start || a.end - b.end)) {
		if (edit.start < position) throw new Error(`Two edits of the set overlap at character ${edit.start}.`);
		pieces.push(text.slice(position, edit.start), edit.text);
		position = edit.end;
	}
	pieces.push(text.slice(position));
	return pieces.join("");
}
