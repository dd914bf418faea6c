/*
 * Fits a foreign MIDI track and a foreign group into a small set and compares the whole resulting
 * text. The set's audio track is the model for sends, slots and the spelling of the width element;
 * the group before it is passed over. Ids depend on the order of the steps: the track is emptied,
 * then renumbered, and only then gets its copied sends.
 */
import { expect, test } from "vitest";
import { fitTrack } from "./fitTrack.ts";
import { createIdAllocator } from "./ids.ts";
import { collectTopLevelTracks } from "./tracks.ts";

/**
 * The holder's id is the number of its return track and survives renumbering; only the target's id
 * is renewed. A closed send takes its level from Min.
 */
const send = (returnTrack: number, level: number, id: number) =>
	`<TrackSendHolder Id="${returnTrack}"><Send><Manual Value="${level}" /><Min Value="0.0003" />` +
	`<AutomationTarget Id="${id}" /></Send></TrackSendHolder>`;
/**
 * Slots nest an element of the same name, so a search for the outer one must not stop at the first
 * closing tag.
 */
const slots = (...clips: string[]) => {
	const each = clips.map(
		(clip, scene) => `<ClipSlot Id="${scene}"><ClipSlot><Value>${clip}</Value></ClipSlot></ClipSlot>`,
	);
	return `<ClipSlotList>${each.join("")}</ClipSlotList>`;
};

/** Two return tracks and two scenes, written by Live 12.0. Its ids are those of the tracks that come into it. */
const SET =
	`<LiveSet><Tracks><GroupTrack Id="1" /><AudioTrack Id="2"><Sends>${send(0, 0.5, 10)}${send(1, 1, 11)}</Sends>` +
	`<ViewStateSesstionTrackWidth />${slots('<AudioClip Id="7"></AudioClip>', "")}</AudioTrack></Tracks></LiveSet>`;

// The set's highest id is 11, so each case starts at 12. In the first, 14 goes to the track's own
// send, which is then replaced, and the copied sends get 15 and 16. The removed clips use up no
// ids.
test.each([
	[
		"a track with a clip and an automated send",
		'<MidiTrack Id="1"><Envelopes><AutomationEnvelope Id="0"><PointeeId Value="10" /></AutomationEnvelope></Envelopes>' +
			`<Volume Id="10" /><Sends>${send(0, 1, 11)}</Sends>${slots('<MidiClip Id="3"></MidiClip>')}` +
			`<Events><MidiClip Id="4"><PointeeId Value="10" /></MidiClip></Events>${slots("")}</MidiTrack>`,
		`<MidiTrack Id="12"><Envelopes></Envelopes><Volume Id="13" /><Sends>${send(0, 0.0003, 15)}${send(1, 0.0003, 16)}` +
			`</Sends>${slots("", "")}<Events></Events>${slots("", "")}</MidiTrack>`,
	],
	[
		"a group",
		'<GroupTrack Id="2"><Slots><GroupTrackSlot Id="0" /></Slots><Sends /><ViewStateSessionTrackWidth /><ClipSlotList /></GroupTrack>',
		'<GroupTrack Id="12"><Slots><GroupTrackSlot Id="0"><LomId Value="0" /></GroupTrackSlot>' +
			`<GroupTrackSlot Id="1"><LomId Value="0" /></GroupTrackSlot></Slots><Sends>${send(0, 0.0003, 13)}` +
			`${send(1, 0.0003, 14)}</Sends><ViewStateSesstionTrackWidth /><ClipSlotList /></GroupTrack>`,
	],
])("%s gets the set's sends and slots, new ids, and leaves what it played behind", (_what, track, fitted) => {
	expect(fitTrack(track, collectTopLevelTracks(SET), createIdAllocator(SET))).toBe(fitted);
});
