export const MEDIA_SCHEME = "gigloom-media";

/** How a request ended. */
export type RequestOutcome = { value: unknown } | { error: string };
