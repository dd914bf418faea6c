import type { GigLoom } from "../main/bridge.ts";

/**
 * The way to files, dialogs and the audio engine. Call every operation with `?.`: what the main process
 * lacks answers nothing, and a page that is opened without the application has none of them.
 */
export const gigLoom: Partial<GigLoom> = globalThis.window?.gigLoom ?? {};
