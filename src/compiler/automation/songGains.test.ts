import { expect, test } from "vitest";
import { limitSongGains } from "./songGains.ts";

const fader = (volumeDb: number, muted = false) => ({ songId: "song", volumeDb, muted });

test.each([
	["less", -9, [fader(0), fader(5)], -9, []],
	["as much as it needs", 8, [fader(-2), fader(-20), fader(6, true)], 8, []],
	["what its loudest fader has left", 8, [fader(-1.5), fader(-20)], 7.5, ["song"]],
	["no more than can be asked of quiet stems", 20, [fader(-30)], 12, ["song"]],
])("a song gets %s", (_, wanted, faders, gain, quietSongs) => {
	expect(limitSongGains({ song: wanted }, faders)).toEqual({
		songGains: new Map([["song", gain]]),
		quietSongs,
	});
});
