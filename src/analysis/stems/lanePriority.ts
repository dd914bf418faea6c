/** Where a stem lies in its group: 0 on the upper lanes, 1 (effects) below them, 2 (muted) at the bottom. */
export type LaneTier = 0 | 1 | 2;

export function lanePriorityTier(stem: { muted: boolean; fileName: string; role: string }): LaneTier {
	if (stem.muted) return 2;
	return /(?<![a-z])fx(?![a-z])|f\/x/i.test(`${stem.fileName} ${stem.role}`) ? 1 : 0;
}
