/*
 * Covers both ways of renumbering a copied block, and the allocator and counter they rely on. One
 * way keeps a single map for all ids, the other a separate numbering for each kind of element. The
 * expected numbers follow from the order in which ids are handed out, so a change of that order
 * shows up here.
 */
import { expect, test } from "vitest";
import { remapIdsInBlock } from "./alsIdRemap.ts";
import {
	collectIdRemapForBlock,
	createIdAllocator,
	findMaxIdInUse,
	nextPointeeIdEdits,
	readNextPointeeId,
	rewriteIdsWithMap,
} from "./ids.ts";
import { applyEdits } from "./textEdits.ts";

/**
 * Stands in for an allocator with a known start, so that expected ids can be written out.
 */
function countFrom(first: number): () => number {
	let next = first;
	return () => next++;
}

test("new ids lie above every id of the set, not above its notes or its own counter", () => {
	// Only 40 counts here: -7 has a sign, and the counter, the note and the groove are not among
	// the matched ids.
	const set =
		'<NextPointeeId Value="900" /><A Id="-7" /><LomId Value="40" /><N NoteId="800" /><GrooveId Value="700" />';
	expect(findMaxIdInUse(set)).toBe(40);
	const allocate = createIdAllocator(set);
	expect(allocate.peekMax()).toBe(40);
	expect([allocate(), allocate()]).toEqual([41, 42]);
	// Peeking takes no id: 43 is still free after 41 and 42.
	expect([allocate.peekNext(), allocate.peekMax()]).toEqual([43, 42]);
	expect(createIdAllocator("")()).toBe(1);
	// A pointer counts even if no element has its id, so a new element cannot become its target by
	// accident.
	expect(findMaxIdInUse('<A Id="41" /><PointeeId Value="42" />')).toBe(42);
});

// The counter never falls below 1, the form of the tag is kept, and a set without a counter gets
// no edit.
test.each([
	['<NextPointeeId Value="7"/>', 9, '<NextPointeeId Value="9" />'],
	['<NextPointeeId Value="7"></NextPointeeId>', -3, '<NextPointeeId Value="1"></NextPointeeId>'],
	["<LiveSet />", 9, "<LiveSet />"],
])("writes the next free id into %s", (set, value, expected) => {
	expect(applyEdits(set, nextPointeeIdEdits(set, value))).toBe(expected);
	expect(readNextPointeeId(set)).toBe(set.includes("7") ? 7 : undefined);
});

test("a device's ids are renewed in one map, so that its pointers follow", () => {
	const device =
		'<Device Id="1"><PointeeId Value="5" /><LomId Value="0" /><AutomationTarget Id="5" /><Note NoteId="2" />' +
		'<TrackSendHolder Id="1" /><ClipSlot Id="5" /><Size Value="5" /></Device>';
	// 1 gets the id that 5 had: each id is replaced once, by its own new one.
	const newIds = collectIdRemapForBlock(device, countFrom(5));
	// Id attributes come first and notes last, so 1 and 5 take 5 and 6, and the note's 2 takes 7.
	// The holder and the slot are numbered by place and stay.
	expect(Object.fromEntries(newIds)).toEqual({ 1: 5, 5: 6, 2: 7 });
	expect(rewriteIdsWithMap(device, newIds)).toBe(
		'<Device Id="5"><PointeeId Value="6" /><LomId Value="0" /><AutomationTarget Id="6" /><Note NoteId="7" />' +
			'<TrackSendHolder Id="1" /><ClipSlot Id="5" /><Size Value="5" /></Device>',
	);
});

// The pointer to 8 gets 102 although its target comes later, because a first pass collects the
// targets. LomId 8 is a kind of its own and gets 103. ListId 0 is renewed to 104, unlike a 0 in
// PointeeId or LomId. An id quoted inside another attribute is left alone.
test("a donor's block gets ids by kind of element, and keeps what only counts or points nowhere", () => {
	const donor = [
		['<AudioClip Id="3" Name=\'Id="3"\'>', '<AudioClip Id="100" Name=\'Id="3"\'>'],
		[
			'<WarpMarker Id="3" /><WarpMarker SecTime="0" Id="3"/>',
			'<WarpMarker Id="101" /><WarpMarker SecTime="0" Id="101" />',
		],
		['<PointeeId Value="8" /><PointeeId Value="0" />', '<PointeeId Value="102" /><PointeeId Value="0" />'],
		['<PointeeId Value="TARGET" /><LomId Value="8" />', '<PointeeId Value="TARGET" /><LomId Value="103" />'],
		[
			'<AutomationTarget Id="8" /><ListId Value="0" />',
			'<AutomationTarget Id="102" /><ListId Value="104" />',
		],
		[
			'<KeyTrack Id="3" /><RelativePathElement Id="3" />',
			'<KeyTrack Id="3" /><RelativePathElement Id="3" />',
		],
		[
			'<RemoteableTimeSignature Id="0" /><ClipSlot Id="3" />',
			'<RemoteableTimeSignature Id="0" /><ClipSlot Id="3" />',
		],
		[
			'<MidiNoteEvent NoteId="1" /><MidiNoteEvent NoteId="0" />',
			'<MidiNoteEvent NoteId="105" /><MidiNoteEvent NoteId="0" />',
		],
	];
	// The rows are joined into one block because they share one run of ids; a new row shifts the
	// numbers expected after it.
	const block = donor.map(([before]) => before).join("");
	expect(remapIdsInBlock(block, countFrom(100))).toBe(donor.map(([, after]) => after).join(""));
});
