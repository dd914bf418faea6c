/*
 * Feeds short pieces of XML to the repairs of a set: foreign Max devices, scale names and the data
 * that AbleSet keeps in the view. Each case compares the whole text, so what stands around the
 * repaired place must stay as it was. Devices and view data are repaired a second time to show
 * that the first pass left nothing to do.
 */
import { expect, test } from "vitest";
import { sanitizeAbleSetViewData } from "./ableSetViewData.ts";
import { repairScaleInformationNames, sanitizeExternalDevices } from "./alsExternalDeviceSanitizer.ts";

const patch = (path: string) => `<MxPatchRef Id="0"><FileRef><Path Value="${path}" /></FileRef></MxPatchRef>`;
const device = (...paths: string[]) =>
	`<MxDeviceAudioEffect>${paths.map(patch).join("")}</MxDeviceAudioEffect>`;
const branch = (content: string) => `<AudioEffectBranch>${content}</AudioEffectBranch>`;
const foreign = "/Users/someone/Library/Echo.amxd";

// Where no text is expected, the input must come back unchanged. Two foreign files in one device
// make one cut, as the device goes as a whole.
test.each([
	["a device with two foreign files, cut once", `a${device(foreign, foreign)}b`, "ab", 1],
	["the inner chain when no device is around", branch(`a${branch(patch(foreign))}b`), branch("ab"), 1],
	["a chain with all its devices", `a${branch(device(foreign) + patch(foreign))}b`, "ab", 1],
	["the bare reference when nothing holds it", `<X>${patch(foreign)}</X>`, "<X></X>", 1],
	["not a device next to a foreign one", device("") + device(foreign), device(""), 1],
	["no device of Live", device("/applications/ableton live 12/Echo.amxd"), undefined, 0],
	["no device of the project", device("/Shows/Rock &amp; Pop/M\u00fcller.amxd"), undefined, 0],
	["no empty reference", '<MxPatchRef Id="0" />', undefined, 0],
])("removes %s", (_what, xml, expected, cuts) => {
	// The project folder is given with backslashes and a bare "&", while the set has slashes and
	// "&amp;"; both must name the same folder.
	const result = sanitizeExternalDevices(xml, { projectFolderPath: "\\Shows\\Rock & Pop" });
	expect(result.xml).toBe(expected ?? xml);
	expect(result.stats.removedContainers).toBe(cuts);
	expect(sanitizeExternalDevices(result.xml, { projectFolderPath: "/Shows/Rock & Pop" }).xml).toBe(
		result.xml,
	);
});

test("every removed reference is reported", () => {
	const { removedDevices, stats } = sanitizeExternalDevices(
		device(foreign, "/a.amxd") + patch("/b.amxd") + device(""),
	);
	expect(removedDevices).toEqual([
		{ path: foreign, enclosingTag: "MxDeviceAudioEffect", reason: "external_unsafe_path" },
		{ path: "/a.amxd", enclosingTag: "MxDeviceAudioEffect", reason: "external_unsafe_path" },
		{ path: "/b.amxd", enclosingTag: null, reason: "no_container_found_stripped_patchref_only" },
	]);
	// The empty path counts among the four references but not as unsafe. The two foreign ones in
	// the device share one cut, and the bare reference is the second.
	expect(stats).toMatchObject({ totalPatchRefs: 4, unsafePatchRefs: 3, removedContainers: 2 });
});

// Whole numbers stay as written, even negative or with spaces around them; anything else becomes
// 0.
test.each([
	["Major", "0"],
	["5.0", "0"],
	["", "0"],
	["-2", "-2"],
	[" 5 ", " 5 "],
])("the scale name '%s' becomes '%s'", (before, after) => {
	const scale = (name: string) =>
		`<ScaleInformation><Root Value="0" /><Name Value="${name}" /></ScaleInformation>`;
	// A name outside `ScaleInformation` may well be "Major" and must survive.
	const rest = '<Name Value="Major" />';
	expect(repairScaleInformationNames(scale(before) + rest).xml).toBe(scale(after) + rest);
});

test("AbleSet's cue list of another show goes, and the setlist gets this show's title", () => {
	const viewData = (json: string) => `<ViewData Value='${json}' />`;
	// The ">" inside the value shows that the tag does not end at the first one.
	const old = viewData(
		'{"a":"> x","as-activeCueMeta":[1],"as-activeCueMetaName":"Old","as-activeCueMetaLastChanged":2}',
	);
	const renamed = viewData('{"a":"> x","as-activeCueMetaName":"Rock &amp; Roll&apos;s \\"best\\""}');
	// Unfinished JSON, a list and an object without these keys are all left alone.
	const others = `${viewData('{"as-activeCueMeta"')}${viewData('["as-activeCueMeta"]')}<ViewData Value="{}" />`;

	const repaired = sanitizeAbleSetViewData(old + others + old, ` Rock & Roll's "best" `);
	expect(repaired).toEqual({ xml: renamed + others + renamed, changed: true });
	expect(sanitizeAbleSetViewData(repaired.xml, `Rock & Roll's "best"`)).toEqual({
		...repaired,
		changed: false,
	});
	// Without a title the old name goes as well, rather than staying behind.
	expect(sanitizeAbleSetViewData(old).xml).toBe(viewData('{"a":"> x"}'));
});
