/*
 * Times the reference session compiler on generated shows and sets the result against merely
 * reading and packing the finished set. Each measurement makes its show in a temporary folder,
 * compiles it through the stages and removes the folder, even after a failure. Two sizes are
 * measured because the growth matters too: a ratio near 2 for twice the songs means time in step
 * with the clips.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { compileReferenceSession } from "../../src/compiler/referenceSessionCompiler.ts";
import { createOpenSets } from "../../src/live-set/openSets.ts";
import { packAlsXml, readAlsXml } from "../../src/live-set/setFile.ts";
import { countTag } from "../../src/live-set/tagBlocks.ts";
import { getBundledDefaultTemplateAssetPath } from "../../src/templates/bundledDefaultTemplate.ts";
import { bestMilliseconds } from "../bestTime.ts";
import { makeShow } from "../bigShow.ts";

const SONGS = 40;
const STAGES = ["structure_clean", "locators", "audio_clips", "midi_clips", "automation"];

async function measureShow(songCount: number): Promise<number> {
	const project = mkdtempSync(join(tmpdir(), "gigloom-bench-"));
	try {
		const projectAlsPath = join(project, "Show.als");
		const show = makeShow(project, songCount);
		const compileShow = () => {
			// New for each run, so that no run profits from sets that the one before it opened.
			const sets = createOpenSets();
			for (const stage of STAGES) {
				const { report } = compileReferenceSession({
					stage,
					show,
					referenceAlsPath: getBundledDefaultTemplateAssetPath(),
					projectAlsPath,
					options: {
						allowUnverifiedLocatorWrite: true,
						allowUnverifiedClipWrite: true,
						allowUnverifiedMidiWrite: true,
						allowUnverifiedAutomationWrite: true,
					},
					sets,
				});
				// A failed stage says so in its report; unchecked, its early end would pass for a
				// fast compile.
				if (report.failureCode) throw new Error(`${stage}: ${report.failureCode}`);
			}
		};
		const allStages = await bestMilliseconds(compileShow);
		// Has to follow compileShow, which leaves the set that is read here.
		const readAndPack = await bestMilliseconds(() => packAlsXml(readAlsXml(projectAlsPath)));
		const xml = readAlsXml(projectAlsPath);
		const clips = `${countTag(xml, "AudioClip")} audio clips, ${countTag(xml, "MidiClip")} section clips`;
		const ratio = (allStages / readAndPack).toFixed(1);
		console.log(`${songCount} songs: ${clips}, ${(xml.length / 1e6).toFixed(1)} MB`);
		console.log(
			`  all stages ${allStages.toFixed(0)} ms, ${ratio} times reading and packing the set  goal: 15`,
		);
		return allStages;
	} finally {
		rmSync(project, { recursive: true });
	}
}

const oneShow = await measureShow(SONGS);
const twice = await measureShow(SONGS * 2);
console.log(`Twice the clips take ${(twice / oneShow).toFixed(1)} times as long  goal: 2.2`);
