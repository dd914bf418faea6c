import { readdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createRequestDesk } from "../../../test/requestDesk.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { setApplicationFolders } from "../../services/applicationPaths.ts";
import { saveSettings, setUserDataDir } from "../../services/settings.ts";
import { cuePointsRequests, lightshowRequests, pushes } from "../bridge.ts";
import { registerCuePointsIpc, registerLightshowIpc } from "./deskExports.ts";

const desk = createRequestDesk();
registerLightshowIpc({ ...desk, version: "1.0.0" });
registerCuePointsIpc({ ...desk, version: "1.0.0" });

const folder = temporaryFolder(afterAll);
beforeAll(() => {
	setUserDataDir(folder);
	setApplicationFolders({ userData: folder, documents: folder });
	saveSettings({ ltcFps: 25 });
});

test("one export runs at a time, with the set's timecode", async () => {
	desk.choices.push([folder]);
	const picked = await desk.ask(cuePointsRequests.pickOutputDir, undefined);
	expect(picked).toEqual({ ok: true, canceled: false, path: folder });
	expect(await desk.ask(lightshowRequests.pickOutputDir, undefined)).toMatchObject({ canceled: true });

	const sections = [{ name: "Intro", startSeconds: 0.5 }];
	const song = { id: "1", name: "Intro", durationSeconds: 2, stems: [], sections, hasOwnTimecode: false };
	const request = { project: { songs: [song] }, projectPath: null, outputDir: folder, options: {} };
	const [first, second] = await Promise.all([
		desk.ask(cuePointsRequests.exportBundle, request),
		desk.ask(lightshowRequests.exportBundle, request),
	]);
	expect(first).toMatchObject({ ok: true, cuepoints: { options: { frameRate: 25 } } });
	expect(second).toEqual({
		ok: false,
		error: "export_runs",
		message: expect.stringContaining("still running"),
	});
	expect(readdirSync(folder)).not.toContain("Lightshow");
	expect(desk.pushed(pushes.onDeskExportProgress)).toBe(1);
	expect(await desk.ask(lightshowRequests.exportBundle, request)).toMatchObject({ ok: true, error: null });
	expect(readdirSync(join(folder, "Lightshow"))).toContain("info.txt");
});
