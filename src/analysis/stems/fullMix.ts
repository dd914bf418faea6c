import { STEM_ROLES, type StemRole } from "./stemRoles.ts";
import { isReferenceRole } from "./stemTempoOrder.ts";

/** What the set plays in a song. */
interface SongPart {
	role: StemRole;
	/** Null until somebody sets it. */
	muted: boolean | null;
}

/** A full mix holds what the other stems play: beside instruments it is silent, until somebody sets its mute. */
export function findCoveredMixes<Part extends SongPart>(parts: readonly Part[]): Part[] {
	const hasInstruments = parts.some(
		({ role, muted }) => role !== "master" && STEM_ROLES[role].group?.holds === "instruments" && !muted,
	);
	return hasInstruments ? parts.filter(({ role, muted }) => role === "master" && muted === null) : [];
}

/**
 * The part that carries a song alone, save for covered mixes: a full mix, whatever it is called. What the user muted may
 * sound again.
 */
export function findOnlyMusic<Part extends Pick<SongPart, "role">>(
	parts: readonly Part[],
	covered: readonly Part[],
): Part | null {
	const [music = null, ...others] = parts.filter(
		(part) => !isReferenceRole(part.role) && !covered.includes(part),
	);
	return others.length === 0 ? music : null;
}
