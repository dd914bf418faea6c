import { nowIso } from "../core/ids.ts";
import { isRecord } from "../core/isRecord.ts";
import type { ErrorSummary } from "./bridge.ts";

/** One failure that nobody caught must not end the program in the middle of a show's preparation. */
export function installGlobalErrorBoundary(
	log: (summary: ErrorSummary) => void,
	broadcast: (summary: ErrorSummary) => void,
): void {
	const { onUncaughtException, onUnhandledRejection } = makeBoundaryHandlers(log, broadcast);
	process.on("uncaughtException", onUncaughtException);
	process.on("unhandledRejection", onUnhandledRejection);
}

function makeBoundaryHandlers(...listeners: ((summary: ErrorSummary) => void)[]) {
	const handle = (kind: ErrorSummary["kind"]) => (thrown: unknown) => {
		const summary = describeError(kind, thrown);
		for (const tell of listeners) {
			try {
				tell(summary);
			} catch {
				// A failure here would come back to this very place.
			}
		}
	};
	return {
		onUncaughtException: handle("uncaughtException"),
		onUnhandledRejection: handle("unhandledRejection"),
	};
}

export function describeError(kind: ErrorSummary["kind"], thrown: unknown): ErrorSummary {
	const error = thrown instanceof Error ? thrown : new Error(textOf(thrown));
	return { kind, message: error.message || "unknown error", stack: error.stack ?? null, ts: nowIso() };
}

function textOf(thrown: unknown): string {
	if (isRecord(thrown) && typeof thrown.message === "string") return thrown.message;
	return String(thrown ?? "unknown");
}
