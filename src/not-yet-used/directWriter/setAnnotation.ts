import { nowIso } from "../../core/ids.ts";
import type { SetCommand } from "./setCommands.ts";

/** Leaves a note in a set of what a plan has for it, so that support can tell where the set is from. */
export function annotateXml(xmlText: string, { commands }: { readonly commands: readonly SetCommand[] }) {
	const end = xmlText.lastIndexOf("</Ableton>");
	if (end < 0) return { ok: false, xmlText, reason: "Ableton root close tag not found." };
	const count = (wanted: string) => commands.filter(({ type }) => type === wanted).length;
	const counts = `clipCommands=${count("place_audio_clip")} markerCommands=${count("create_locator")}`;
	const note = `GIG_LOOM_EXPERIMENTAL_ALS_WRITE ${nowIso()} ${counts} status=experimental_unverified`;
	return { ok: true, xmlText: `${xmlText.slice(0, end)}\n<!-- ${note} -->\n${xmlText.slice(end)}` };
}
