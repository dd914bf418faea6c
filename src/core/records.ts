/** What a record's factory takes: any of its members; missing and null ones get the default. */
export type RecordInput<Model> = { readonly [Member in keyof Model]?: Model[Member] | null };

/** A record with exactly the members of `defaults`, each with the input's value where it has one. */
export function fillRecord<Model extends object>(defaults: Model, input: RecordInput<Model>): Model {
	const record = { ...defaults };
	for (const member in defaults) record[member] = input[member] ?? defaults[member];
	return record;
}
