import { describeOutput } from "../../src/live-set/outputRouting.ts";
import type { ShowTrack } from "../../src/live-set/showTracks.ts";
import { complete, fill, type Places } from "./fragments.ts";

/** A track in its place: `id` is its number in the set, `groupId` that of the group around it. */
interface PlacedTrack extends ShowTrack {
	id: number;
	groupId: number;
	color: number;
}

const noGroup = -1;
const monitoring = { in: 0, off: 2 };
const laneHeight = { group: 51, audio: 51, midi: 68 };

const externalInput = routing("input", "AudioIn/External/S0", "Ext. In", "1/2");
/** Live shows no channel beside "No Input", but the label keeps the number that a new track has there. */
const noInput = routing("input", "AudioIn/None", "No Input", "1");

const plainMixer: Places = { volume: 1, envelopes: "<Envelopes />\n", songParameters: "" };

export function liveSet(layout: readonly ShowTrack[]): string {
	const tracks = placeTracks(layout);
	const set = fill("liveSet", {
		tracks: tracks.map((track) => trackXml(track, tracks)).join(""),
		mainTrack: mainTrack(),
		preHearTrack: preHearTrack(),
	});
	return complete(set);
}

/** One track on its own, for writers that add tracks to a set. */
export function singleTrack(track: ShowTrack): string {
	return complete(
		placeTracks([track])
			.map((placed) => trackXml(placed, []))
			.join(""),
	);
}

/** The order of a set: each group, then its members. */
function placeTracks(layout: readonly ShowTrack[]): PlacedTrack[] {
	const placed: PlacedTrack[] = [];
	const place = (tracks: readonly ShowTrack[], groupId: number, groupColor: number) => {
		for (const track of tracks) {
			const id = placed.length + 1;
			const color = track.color ?? groupColor;
			placed.push({ ...track, id, groupId, color });
			place(track.members, id, color);
		}
	};
	place(layout, noGroup, 0);
	return placed;
}

function trackXml(track: PlacedTrack, all: PlacedTrack[]): string {
	const isBus = all.some(({ output }) => output === track.name);
	return fill(`${track.kind}Track`, {
		...plainMixer,
		...(track.kind === "audio" ? noInput : externalInput),
		...outputRouting(track.output, all),
		// A bus hears the tracks that play into it. The others play their clips even when armed by mistake.
		monitoring: isBus ? monitoring.in : monitoring.off,
		id: track.id,
		name: track.name,
		userName: track.name,
		color: track.color,
		groupId: track.groupId,
		unfolded: track.open,
		height: laneHeight[track.kind],
		controllerTargets: track.kind === "midi" ? controllerTargets() : "",
	});
}

function mainTrack(): string {
	return fill("mainTrack", {
		...unnamedTrack("Main", 4),
		envelopes: fill("startEnvelopes", {}),
		songParameters: fill("songParameters", {}),
	});
}

function preHearTrack(): string {
	return fill("preHearTrack", { ...unnamedTrack("Master", -1), volume: 0.5012149811 });
}

/** The two tracks that every set has, as in a new one. */
function unnamedTrack(name: string, color: number): Places {
	return {
		...plainMixer,
		...externalInput,
		...outputRouting("1/2", []),
		name,
		userName: "",
		color,
		groupId: noGroup,
		unfolded: false,
		height: 85,
	};
}

function outputRouting(output: string, tracks: PlacedTrack[]): Places {
	const bus = tracks.find(({ name }) => name === output);
	if (bus) return routing("output", `AudioOut/Track.${bus.id}/TrackIn`, bus.name, "Track In");
	const described = describeOutput(output);
	if (!described) throw new Error(`Live has no output "${output}".`);
	return routing("output", described.target, described.upper, described.lower);
}

function routing(direction: "input" | "output", target: string, upper: string, lower = ""): Places {
	return { [`${direction}Target`]: target, [`${direction}Upper`]: upper, [`${direction}Lower`]: lower };
}

/** Modulation, expression and sostenuto: locked in every track that Live makes. */
const lockedControllers = [1, 11, 66];

/** What MIDI clips can automate: the 128 controllers of a channel, its pitch bend, its pressure and one more. */
function controllerTargets(): string {
	const targets = Array.from({ length: 131 }, (_, index) =>
		fill("controllerTarget", { index, locked: lockedControllers.includes(index) ? 1 : 0 }),
	);
	return targets.join("");
}
