import type { About } from "./desktop/desktop.ts";

/** For the panel "About GigLoom". Whoever ships the program adds its web address, rights and makers. */
export const ABOUT: Omit<About, "version"> = {
	name: "GIG LOOM",
	credits: "Turns the audio stems of a setlist into the finished Ableton Live set of a show",
	website: "",
	copyright: "",
	authors: [],
};
