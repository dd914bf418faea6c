/*
 * Builds a tiny reference set from string parts and compares what each structure stage makes of
 * it. Since the same builder also makes the expected sets, every stage is described by the parts
 * it empties. Whole texts are compared for cloning and cleaning, so a stray change anywhere would
 * show.
 */
import { expect, test } from "vitest";
import { compileStructure } from "./structure.ts";

const clip = '<AudioClip Id="1"><TimeSignature><TimeSignatures /></TimeSignature></AudioClip>';
const envelope = '<AutomationEnvelope Id="0"><Events><FloatEvent Id="1" /></Events></AutomationEnvelope>';
/**
 * A plugin inside a rack, followed by a self-closing device, covers nesting and both ways of
 * writing an element.
 */
const rack = "<AudioEffectGroupDevice><PluginDevice></PluginDevice></AudioEffectGroupDevice><Reverb />";
const locators = '<Locators><Locators><Locator Id="1"><Time Value="4" /></Locator></Locators></Locators>';
const masterMeter =
	'<TimeSignature><LomId Value="0" /><Manual Value="201" /><AutomationTarget Id="9" /></TimeSignature>';
const output = (target: string) => `<AudioOutputRouting><Target Value="${target}" /></AudioOutputRouting>`;

const makeSet = (clips: string, devices: string, envelopes: string, routing: string, marks: string) =>
	'<LiveSet><Tracks><GroupTrack Id="2"><EffectiveName Value="SOUNDCHECK" /><TrackGroupId Value="-1" />' +
	`</GroupTrack><AudioTrack Id="3"><Freeze Value="false" /><EffectiveName Value="Kick" /><TrackGroupId Value="2" />${routing}` +
	`<Events>${clips}</Events><Devices>${devices}</Devices></AudioTrack></Tracks>` +
	`<Envelopes>${envelopes}</Envelopes>${masterMeter}${marks}</LiveSet>`;

const elsewhere = output("AudioOut/Track.70/TrackIn");
/**
 * Replaces the first "false" only, which is the track's Freeze value. The expected sets keep
 * "false", so the stages also have to unfreeze the track.
 */
const reference = makeSet(clip, rack, envelope, elsewhere, locators).replace("false", "true");
const noLocators = "<Locators><Locators></Locators></Locators>";

test("a clone keeps everything but the example clips and locators", () => {
	// The SOUNDCHECK group survives even with mvpMode on, because cloning has no step that removes
	// it.
	const { xml, report } = compileStructure("structure_clone", reference, { mvpMode: true });
	expect(xml).toBe(makeSet("", rack, envelope, elsewhere, noLocators));
	expect(report).toEqual({
		removedExampleAudioClipCount: 1,
		removedExampleMidiClipCount: 0,
		removedExampleLocatorCount: 1,
	});
});

test("a clean set keeps groups, tracks and routing, and no devices or automation", () => {
	const { xml, report } = compileStructure("structure_clean", reference, {});
	expect(xml).toBe(makeSet("", "", "", elsewhere, noLocators));
	// The plugin is counted before its rack goes. The rack and the reverb are the two native
	// devices, which makes three in all.
	expect(report).toMatchObject({
		removedDeviceCount: 3,
		removedPluginDeviceCount: 1,
		removedNativeEffectDeviceCount: 2,
		removedAutomationEnvelopeCount: 1,
	});
	// The two removed tracks are the group itself and Kick, its only member.
	expect(compileStructure("structure_clean", reference, { mvpMode: true }).report).toMatchObject({
		removedSoundcheckGroup: true,
		removedSoundcheckTrackCount: 2,
	});
});

test("a repaired set plays every track into its group", () => {
	const { xml, report } = compileStructure("structure_repair", reference, {});
	// Kick belongs to group 2, so its output goes to the group and not to the main track.
	expect(xml).toContain(output("AudioOut/GroupTrack"));
	// One output routing was rewritten and there are no sends, so the total is 1 + 0.
	expect(report).toMatchObject({ resetRoutingCount: 1, resetSendCount: 0, removedInvalidReferenceCount: 1 });
});
