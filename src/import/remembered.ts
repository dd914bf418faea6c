/** The same function, working only once for each text: an import asks about few words, but often. */
export function remembered<Result>(work: (text: string) => Result): (text: string) => Result {
	const results = new Map<string, Result>();
	return (text) => {
		const known = results.get(text);
		if (known !== undefined) return known;
		const result = work(text);
		results.set(text, result);
		return result;
	};
}
