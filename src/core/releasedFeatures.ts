/** MIDI devices are complete, but no release has them yet: no tab leads there, and exports leave them out. */
export const MIDI_FEATURE_RELEASED: boolean = false;
