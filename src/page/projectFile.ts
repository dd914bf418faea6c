import type { ExternalProject } from "../main/bridge.ts";

export function autoSaveTrigger(): void {}

export function saveBeforeUnload(): void {}

export async function openProjectFromExternalPath(_project: ExternalProject): Promise<void> {}
