/** What the structure stages took out of the reference set, and what is left in the written one. */
export interface StructureReport {
	removedExampleAudioClipCount: number;
	removedExampleMidiClipCount: number;
	removedExampleClipCount: number;
	removedExampleLocatorCount: number;
	removedExampleAutomationEventCount: number;
	removedExampleAutomationCount: number;
	removedAutomationEnvelopeCount: number;
	removedDeviceCount: number;
	removedPluginDeviceCount: number;
	removedNativeEffectDeviceCount: number;
	cleanedTrackDeviceCount: number;
	removedSoundcheckGroup: boolean;
	removedSoundcheckTrackCount: number;

	generatedTrackCount: number;
	generatedGroupTrackCount: number;
	generatedAudioTrackCount: number;
	generatedMidiTrackCount: number;
	remainingAudioClipCount: number;
	remainingMidiClipCount: number;
	remainingLocatorCount: number;
	remainingAutomationEventCount: number;
	remainingDeviceCount: number;
	/**
	 * The never type admits no value under any key, so this can only be an empty record; remaining
	 * devices are told by remainingDeviceTags and tracksWithRemainingDevices.
	 */
	remainingDeviceCountByTrack: Record<string, never>;
	insertedProjectClipCount: number;
	insertedMidiClipCount: number;
	soundcheckGroupPresent: boolean;
	soundcheckChildTracksPresent: string[];
	/**
	 * The opposite of soundcheckGroupPresent. They are separate members, so set both together.
	 */
	noSoundcheckGroup: boolean;

	/** Members from here on are there only when a set was written. */
	forbiddenDeviceCount?: number;
	remainingDeviceTags?: Record<string, number>;
	tracksWithRemainingDevices?: TrackWithDevices[];
	soundcheckGroupPresentInFinalAls?: boolean;
	soundcheckChildTracksPresentInFinalAls?: string[];
	/**
	 * Has two empty states: absent when no set was written, and null when one was written without
	 * a repair mode.
	 */
	repairMode?: "minimal_devices_and_routing" | null;
	resetRoutingCount?: number;
	resetSendCount?: number;
	removedInvalidReferenceCount?: number;
}

/**
 * Lists the devices of one track as counts by tag, so several devices with the same tag can share
 * one entry.
 */
export interface TrackWithDevices {
	trackName: string | null;
	trackType: string;
	tags: { tag: string; count: number }[];
}

/**
 * Stands for a reference set from which nothing was taken, hence the soundcheck group is present
 * and not removed. The remaining and generated counts are 0 all the same: they are starting
 * values, not a count of what the reference holds. The optional members are left out, as they
 * belong to a written set.
 */
export const untouchedStructure: Readonly<StructureReport> = {
	removedExampleAudioClipCount: 0,
	removedExampleMidiClipCount: 0,
	removedExampleClipCount: 0,
	removedExampleLocatorCount: 0,
	removedExampleAutomationEventCount: 0,
	removedExampleAutomationCount: 0,
	removedAutomationEnvelopeCount: 0,
	removedDeviceCount: 0,
	removedPluginDeviceCount: 0,
	removedNativeEffectDeviceCount: 0,
	cleanedTrackDeviceCount: 0,
	removedSoundcheckGroup: false,
	removedSoundcheckTrackCount: 0,
	generatedTrackCount: 0,
	generatedGroupTrackCount: 0,
	generatedAudioTrackCount: 0,
	generatedMidiTrackCount: 0,
	remainingAudioClipCount: 0,
	remainingMidiClipCount: 0,
	remainingLocatorCount: 0,
	remainingAutomationEventCount: 0,
	remainingDeviceCount: 0,
	remainingDeviceCountByTrack: {},
	insertedProjectClipCount: 0,
	insertedMidiClipCount: 0,
	soundcheckGroupPresent: true,
	soundcheckChildTracksPresent: [],
	noSoundcheckGroup: false,
};
