import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { audioClip, withAudioClips } from "../../../test/audioClips.ts";
import { placeSongs } from "../../../test/setlists.ts";
import { assignStem } from "../../../test/stemAssignments.ts";
import { projectOf } from "../../../test/stemRows.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { resolveWritePath } from "../../core/project/projectLayout.ts";
import { createSongModel, type SongModel } from "../../core/project/songModel.ts";
import { downgradeAlsXmlToLive11 } from "../../live-set/live11.ts";
import { createOpenSets } from "../../live-set/openSets.ts";
import { readAlsXml } from "../../live-set/setFile.ts";
import { countTag, decodeXml } from "../../live-set/tagBlocks.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { finalizeCueClick } from "./cueClickStep.ts";

let projectPath: string;
let alsPath: string;
beforeEach(() => {
	projectPath = join(temporaryFolder(onTestFinished), "Rock & Pop");
	mkdirSync(projectPath);
	alsPath = join(projectPath, "Show.als");
	copyFileSync(getBundledDefaultTemplateAssetPath(), alsPath);
	writeFileSafely(resolveWritePath(projectPath, "gold-timeline.json"), JSON.stringify({ songs }));
});

const sets = createOpenSets();

const { songs } = placeSongs([{}, {}]);

function embed(song: Partial<SongModel>, places: typeof songs | null = songs) {
	const models = songs.map(({ songId: id }) => ({ ...createSongModel({ id }), ...song }));
	return finalizeCueClick({ sets, projectPath, alsPath, project: projectOf(models), songs: places });
}

const click = { enabled: true, noteValue: "1/4", sound: "", countIn: "1" };

test("a set gets its racks, sounds and clips once, however often they are embedded", () => {
	const clipsWritten = { CLICK: 2, "Guide +LOOPGUIDE": 2, "Guide +GUIDE": 2 };
	const tracks = Object.keys(clipsWritten);
	expect(embed({ click })).toMatchObject({ ok: true, injected: tracks, missingSounds: [], clipsWritten });
	const firstSet = readFileSync(alsPath);
	expect(embed({ click }, null)).toMatchObject({ ok: true, injected: [], clipsWritten });

	const { xml } = sets.read(alsPath);
	expect([countTag(xml, "DrumGroupDevice"), countTag(xml, "MidiClip")]).toEqual([3, 6]);
	const samples = Array.from(xml.matchAll(/<Path Value="([^"]*GigLoomCues[^"]*)"/g), ([, path = ""]) => path);
	expect(samples.length).toBeGreaterThan(44);
	expect(samples.filter((path) => !existsSync(decodeXml(path)))).toEqual([]);
	const [backup = ""] = readdirSync(join(projectPath, "Backups"));
	expect(readFileSync(join(projectPath, "Backups", backup)).equals(firstSet)).toBe(true);
});

test.each(["Click Audio", "Band click"])(
	"where every song plays its own click on %j, none is made and none is missed",
	(lane) => {
		const { xml } = sets.read(alsPath);
		const clips = songs.map(({ contentStartBeat: startBeat }) => audioClip({ startBeat }));
		sets.write(alsPath, withAudioClips(xml, "Click Audio", clips).replaceAll('"Click Audio"', `"${lane}"`));
		const withStem = (muted: boolean) =>
			embed({ click, stemAssignments: [assignStem("/Click.wav", { assignedStemSlot: "Click", muted })] });
		expect(withStem(false)).toMatchObject({ wantClick: false, clipsWritten: { "Guide +LOOPGUIDE": 2 } });
		expect(withStem(true)).toMatchObject({ wantClick: true, clipsWritten: { CLICK: 2 } });
	},
);

test("a set for Live 11 gets them in the form that Live 11 reads", () => {
	embed({ click });
	sets.write(alsPath, downgradeAlsXmlToLive11(sets.read(alsPath).xml).xml);
	const [rootTag] = /<Ableton [^>]*>/.exec(readAlsXml(alsPath)) ?? [];
	expect(embed({ click }, null)).toMatchObject({ ok: true, clipsWritten: { CLICK: 2 } });
	const xml = readAlsXml(alsPath);
	expect(xml).toContain(rootTag);
	expect(countTag(xml, "RootNote")).toBe(countTag(xml, "ScaleInformation"));
});

test("songs without a click are counted in all the same", () => {
	const result = embed({ click: { ...click, enabled: false } });
	expect(result.clipsWritten).toEqual({ "Guide +LOOPGUIDE": 2, "Guide +GUIDE": 2 });
});

test("a set that needs nothing or cannot be read stays as it is", () => {
	const before = readFileSync(alsPath);
	expect(embed({ introCue: false })).toMatchObject({ ok: true, reason: "cueclick_off" });
	expect(readFileSync(alsPath).equals(before)).toBe(true);

	writeFileSync(alsPath, before.subarray(0, 1000));
	expect(embed({ click })).toMatchObject({ ok: false, reason: "threw" });
	expect(readFileSync(alsPath)).toHaveLength(1000);
});
