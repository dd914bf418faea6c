import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { placeSongs } from "../../../test/setlists.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { tell } from "../../core/messages.ts";
import { packAlsXml, readAlsXml } from "../../live-set/setFile.ts";
import {
	copyTemplateAlsIntoProject,
	putExportInPlace,
	putSetInPlace,
	writeAbletonProjectSkeleton,
} from "./abletonProjectWriter.ts";
import { changeExportedSet } from "./exportedFiles.ts";

let root = "";
beforeEach(() => {
	root = temporaryFolder(onTestFinished);
});

function file(name: string, content: string | Uint8Array): string {
	writeFileSync(join(root, name), content);
	return join(root, name);
}

test("an export goes into the project's folder, also when the project has a new name", () => {
	const tour = join(root, "Tour");
	expect(writeAbletonProjectSkeleton(root, "Tour")).toBe(tour);
	expect(writeAbletonProjectSkeleton(tour, "Tour")).toBe(tour);
	expect(writeAbletonProjectSkeleton(tour, "Encore")).toBe(join(tour, "Encore"));

	writeFileSync(join(tour, "GigLoom", "project.gigloom.json"), "{}");
	expect(writeAbletonProjectSkeleton(tour, "Tour 2027")).toBe(tour);
	expect(existsSync(join(tour, "Ableton Project Info", "Project6_0.cfg"))).toBe(true);
});

test.each<[string, string | null, string]>([
	["no template", null, "template_missing"],
	["a file that is no set", "Show.als.bak", "template_invalid_extension"],
	["a missing set", "Gone.als", "template_not_found"],
	["a placeholder", "Mock.ALS", "template_placeholder_blocked"],
])("%s gives no set", (_, name, status) => {
	file("Show.als.bak", "");
	file("Mock.ALS", "MOCK_ALS_PLACEHOLDER");
	const result = copyTemplateAlsIntoProject(root, "Tour", name && join(root, name));
	expect(result).toMatchObject({ hasAls: false, mode: "assisted_only", status, targetAlsPath: null });
	expect(result.warning).toBeTruthy();
	expect(readdirSync(root).sort()).toEqual(["Mock.ALS", "Show.als.bak"]);
});

test("the last export's set stays until the new one is finished, and is kept then", () => {
	const template = file("Template.als", packAlsXml("<Ableton/>"));
	const projectPath = writeAbletonProjectSkeleton(root, "AC/DC");
	const exportSet = () => {
		const { workingAlsPath, targetAlsPath } = copyTemplateAlsIntoProject(projectPath, "AC/DC", template);
		if (!workingAlsPath || !targetAlsPath) throw new Error("There is no set.");
		return { workingAlsPath, targetAlsPath };
	};
	const first = exportSet();
	expect(readFileSync(first.workingAlsPath)).toEqual(readFileSync(template));
	const place = ({ workingAlsPath, targetAlsPath }: typeof first) =>
		putExportInPlace(projectPath, workingAlsPath, targetAlsPath, placeSongs([]));
	expect(place(first)).toEqual([]);
	writeFileSync(first.targetAlsPath, "mixed in Live");

	const second = exportSet();
	expect(readFileSync(second.targetAlsPath, "utf8")).toBe("mixed in Live");
	const notes = place(second);
	expect(readFileSync(second.targetAlsPath)).toEqual(readFileSync(template));
	const [backup = "", ...others] = readdirSync(join(projectPath, "Backups"));
	expect(others).toEqual([]);
	expect(notes).toEqual([tell("set_changed_since_export", { file: backup })]);
	expect(readFileSync(join(projectPath, "Backups", backup), "utf8")).toBe("mixed in Live");
	expect(readdirSync(projectPath).filter((name) => name.endsWith(".als"))).toEqual(["AC_DC.als"]);
	expect(place(exportSet())).toEqual([]);

	const { targetAlsPath } = second;
	const embedCues = () =>
		changeExportedSet(projectPath, targetAlsPath, () => writeFileSync(targetAlsPath, "cues"));
	embedCues();
	expect(place(exportSet())).toEqual([]);
	writeFileSync(targetAlsPath, "mixed in Live");
	embedCues();
	expect(place(exportSet())).toHaveLength(1);
});

test("the last export's set of another name goes to the backups, and the user's own sets stay", () => {
	const exportSet = (name: string) => {
		const workingAlsPath = file("working.als", name);
		putSetInPlace(root, workingAlsPath, join(root, `${name}.als`), placeSongs([]));
	};
	const setsIn = (folder: string) => readdirSync(folder).filter((name) => name.endsWith(".als"));
	exportSet("Tour");
	file("Rehearsal.als", "mine");
	exportSet("Tour 2027");
	expect(setsIn(root).sort()).toEqual(["Rehearsal.als", "Tour 2027.als"]);
	const backups = join(root, "Backups");
	expect(setsIn(backups).map((name) => readFileSync(join(backups, name), "utf8"))).toEqual(["Tour"]);
	// Many disks take these for one name.
	exportSet("TOUR 2027");
	expect(existsSync(join(root, "TOUR 2027.als"))).toBe(true);
});

test("the project gets no device that lies outside it", () => {
	const device = (path: string) =>
		`<MxDeviceAudioEffect Id="1"><MxPatchRef Id="2"><Path Value="${path}" /></MxPatchRef></MxDeviceAudioEffect>`;
	const own = device(`${root}/Own.amxd`);
	const template = file(
		"Template.als",
		packAlsXml(`<Ableton>${own}${device("/elsewhere/Foreign.amxd")}</Ableton>`),
	);
	const { workingAlsPath } = copyTemplateAlsIntoProject(root, "Tour", template);
	expect(readAlsXml(workingAlsPath ?? "")).toBe(`<Ableton>${own}</Ableton>`);
});

test("a copy names the samples that stay in the template's project by their whole path", () => {
	const fileRef = (type: number, relativePath: string, path: string) =>
		`<FileRef><RelativePathType Value="${type}" /><RelativePath Value="${relativePath}" /><Path Value="${path}" /></FileRef>`;
	for (const folder of ["Rig/Ableton Project Info", "Rig/Sets", "Show"]) {
		mkdirSync(join(root, folder), { recursive: true });
	}
	for (const sample of ["Rig/Riser.wav", "Rig/Kick.wav", "Rig/Sets/Boom.wav", "Show/Kick.wav"])
		file(sample, "");
	const others =
		fileRef(3, "Kick.wav", "/old") + fileRef(3, "Gone.wav", "/old") + fileRef(5, "Riser.wav", "/live");
	const template = file(
		"Rig/Sets/Template.als",
		packAlsXml(
			`<Ableton>${fileRef(3, "Riser.wav", "/old")}${fileRef(1, "Boom.wav", "/old")}${others}</Ableton>`,
		),
	);
	const { workingAlsPath } = copyTemplateAlsIntoProject(join(root, "Show"), "Show", template);
	const moved = ["Rig/Riser.wav", "Rig/Sets/Boom.wav"].map((sample) => fileRef(0, "", join(root, sample)));
	expect(readAlsXml(workingAlsPath ?? "")).toBe(`<Ableton>${moved.join("")}${others}</Ableton>`);
});
