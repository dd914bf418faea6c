/** Notes on the console of whichever process runs; the log file is kept by `services/log.ts`. */
export const logger = {
	info: (message: string, data: unknown = "") => console.info(`[GIG_LOOM] ${message}`, data),
	warn: (message: string, data: unknown = "") => console.warn(`[GIG_LOOM] ${message}`, data),
	error: (message: string, data: unknown = "") => console.error(`[GIG_LOOM] ${message}`, data),
};
