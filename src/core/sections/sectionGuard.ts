import type { SectionRecord } from "./sectionEditing.ts";

/** What a new analysis changes in a song's sections. */
export type SectionDecision =
	| { changed: false }
	| {
			changed: true;
			/** The song keeps the sections that the user edited. */
			protected: boolean;
			sections: SectionRecord[];
			/** What the editor's reset goes back to. */
			detectedSections: SectionRecord[];
	  };

export function normalizeDetectedSections(detected: readonly SectionRecord[] | null = []): SectionRecord[] {
	return (detected ?? []).map(({ name, startSeconds, endSeconds, confidence, source }) => ({
		name,
		startSeconds,
		endSeconds,
		confidence,
		source: source ?? "audio_engine",
	}));
}

/** Sections that the user edited outlive every analysis; only the editor's reset gives them up. */
export function resolveSectionsAfterAnalysis(
	song: { readonly sections?: SectionRecord[]; readonly sectionsUserEdited?: boolean },
	detected: readonly SectionRecord[] | null | undefined,
): SectionDecision {
	const detectedSections = normalizeDetectedSections(detected);
	if (detectedSections.length === 0) return { changed: false };
	const isProtected = song.sectionsUserEdited === true;
	return {
		changed: true,
		protected: isProtected,
		sections: isProtected && song.sections?.length ? song.sections : normalizeDetectedSections(detected),
		detectedSections,
	};
}
