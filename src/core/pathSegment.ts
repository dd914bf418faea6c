/** File systems allow 255 bytes; the rest is room for what callers add (numbers, ".tmp"). */
const MAX_BYTES = 200;

const RESERVED_ON_WINDOWS = /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[\d¹²³])\s*(\.|$)/i;

/**
 * Makes any text safe as one file or folder name on macOS, Windows and Linux; never empty, never hidden.
 * Different texts can give the same name: whoever writes several files into one folder keeps them apart.
 */
export function safePathSegment(text: string): string {
	const name = trimDotsAndBlanks(text.normalize("NFC").replace(/[<>:"/\\|?*\p{Cc}\p{Cs}]/gu, "_"));
	if (!name) return "Untitled";
	return shorten(RESERVED_ON_WINDOWS.test(name) ? `_${name}` : name);
}

function trimDotsAndBlanks(name: string): string {
	return name.replace(/^[\s.]+|[\s.]+$/g, "");
}

/** Cuts an over-long name between two characters and keeps its extension. */
function shorten(name: string): string {
	const encoder = new TextEncoder();
	if (encoder.encode(name).length <= MAX_BYTES) return name;
	const extension = /\.\w{1,8}$/.exec(name)?.[0] ?? "";
	const { read } = encoder.encodeInto(name, new Uint8Array(MAX_BYTES - extension.length));
	return trimDotsAndBlanks(name.slice(0, read)) + extension;
}
