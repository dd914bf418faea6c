/** Why something is not in the set, or what to look at although it is. */
export interface SkipRecord {
	reason: string;
	[detail: string]: unknown;
}

/** Of a writer that gives the whole set. */
export interface XmlWriteResult {
	/** The new text of the set; the given one when nothing was written. */
	xml: string;
	written: number;
	skipped: SkipRecord[];
}
