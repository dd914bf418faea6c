import { expect, test } from "vitest";
import { validateDeviceTrackHost } from "./hostCheck.ts";

const set = (nextId: string, content: string) =>
	`<LiveSet>${nextId}<Tracks><GroupTrack Id="5"><TrackGroupId Value="-1" /></GroupTrack>${content}</Tracks></LiveSet>`;
const next = '<NextPointeeId Value="9" />';

test.each([
	[set(next, '<MidiTrack Id="8"><TrackGroupId Value="5" /><LomId Value="0" /></MidiTrack>'), []],
	[set(next, '<PointeeId Value="7" /><PointeeId Value="5" />'), ["dangling_pointee_refs:+1"]],
	[set(next, '<MidiTrack Id="9" />'), ["next_pointee_too_low:9<=9"]],
	[set("", ""), ["next_pointee_too_low:null<=5"]],
	[set(next, '<Name Value="R&B" />'), ["xml_not_well_formed"]],
	[set(next, '<TrackGroupId Value="6" />'), ["orphan_track_group_refs:1"]],
])("%s", (xml, problems) => {
	expect(validateDeviceTrackHost(xml)).toEqual({ ok: problems.length === 0, problems });
});
