export const MEDIA_SCHEME = "gigloom-media";

/** How a request ended. */
export type RequestOutcome = { value: unknown } | { error: string };

/** "Undo" was chosen. The page answers in the same way when that is for the system. */
export const UNDO_CHANNEL = "gigloom:undo";
