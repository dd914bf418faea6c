/** What the checks find in a set before it is written. */
export interface SetCheckReport extends NumberFieldIssues, ClipGraphFindings, VisiblePlacement {
	referenceEquivalentAudioClipPlacementValid: boolean;
	transplantedClipWrongContainerCount: number;
	referenceEquivalentLocatorPlacementValid: boolean;
	transplantedLocatorWrongContainerCount: number;
	noSoundcheckTargetsUsed: boolean;
	clickClipsInPlaybackClickGroup: boolean;
	clickClipsInSoundcheckCount: number;
}

/** Numbers that Live could not read. */
export interface NumberFieldIssues {
	invalidNumericNodeCount: number;
	invalidNumericNodes: InvalidNumber[];
	invalidScaleInformationNameCount: number;
	/**
	 * Narrower than the list above: an entry here has no mode, line number or XML line to find it
	 * by.
	 */
	invalidScaleInformationNames: Pick<InvalidNumber, "tag" | "value">[];
}

/**
 * Keeps the value as the text that was found, since text that is no valid number could not be kept
 * as one. The mode tells which kind of number was expected there.
 */
export interface InvalidNumber {
	tag: string;
	value: string;
	mode: "int" | "float";
	/** Counted from 1. */
	line: number;
	offendingXmlLine: string;
}

/** Whether the written clips lie under the right kind of track, each with ids of its own. */
export interface ClipGraphFindings {
	generatedAudioClipObjectGraphValid: boolean;
	generatedAudioClipObjectGraphErrors: string[];
	duplicateAudioClipIdCount: number;
	duplicateGeneratedNestedIdCount: number;
	duplicateGeneratedPointeeIdCount: number;
	duplicateGeneratedListIdCount: number;
	invalidAudioClipParentCount: number;
}

/** Whether what was written stands where Live's arrangement shows it. */
export interface VisiblePlacement {
	visibleArrangementAudioClipCount: number;
	visibleArrangementLocatorCount: number;
	generatedAudioClipParentPaths: string[];
	/**
	 * One of two nestings of the locator list, or null, as in the starting value, when no path is
	 * known.
	 */
	generatedLocatorParentPath: "LiveSet/Locators/Locators/Locator" | "LiveSet/Locators/Locator" | null;
	/**
	 * Keyed by text, so a lookup for a track that has no entry gives undefined rather than 0.
	 */
	targetTrackVisibleClipCounts: Record<string, number>;
	clipsInWrongContainerCount: number;
	locatorsInWrongContainerCount: number;
	visibleArrangementPlacementValid: boolean;
}

/**
 * Starts from mixed assumptions. The object graph counts as valid because it has no errors yet,
 * while placement counts as invalid until it has been shown, so a reader must not take false here
 * for a finding. Readonly guards the members themselves but not the contents of the lists and the
 * record, so spread this value and replace those instead of adding to them.
 */
export const uncheckedSet: Readonly<SetCheckReport> = {
	invalidNumericNodeCount: 0,
	invalidNumericNodes: [],
	invalidScaleInformationNameCount: 0,
	invalidScaleInformationNames: [],
	generatedAudioClipObjectGraphValid: true,
	generatedAudioClipObjectGraphErrors: [],
	duplicateAudioClipIdCount: 0,
	duplicateGeneratedNestedIdCount: 0,
	duplicateGeneratedPointeeIdCount: 0,
	duplicateGeneratedListIdCount: 0,
	invalidAudioClipParentCount: 0,
	visibleArrangementAudioClipCount: 0,
	visibleArrangementLocatorCount: 0,
	generatedAudioClipParentPaths: [],
	generatedLocatorParentPath: null,
	targetTrackVisibleClipCounts: {},
	clipsInWrongContainerCount: 0,
	locatorsInWrongContainerCount: 0,
	visibleArrangementPlacementValid: false,
	referenceEquivalentAudioClipPlacementValid: false,
	transplantedClipWrongContainerCount: 0,
	referenceEquivalentLocatorPlacementValid: false,
	transplantedLocatorWrongContainerCount: 0,
	noSoundcheckTargetsUsed: true,
	clickClipsInPlaybackClickGroup: false,
	clickClipsInSoundcheckCount: 0,
};
