const lanePrefixes = new Map([
	["DRUMS", "Drums"],
	["INSTRUMENTAL", "Inst"],
	["BACKGROUND VOCALS", "BV"],
	["BASS", "Bass"],
	["LEAD VOCAL", "LV"],
	["LISTEN ONLY", "Listen"],
]);

/** Exactly as many lane names as the group has lanes; those not given are numbered after the group. */
export function copyLaneNames(groupName: string, laneCount: number, laneNames: string[] = []): string[] {
	const prefix = lanePrefixes.get(groupName) ?? "Lane";
	return Array.from({ length: laneCount }, (_, lane) => laneNames[lane] ?? `${prefix} ${lane + 1}`);
}
