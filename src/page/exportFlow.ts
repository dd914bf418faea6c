export async function startExport(): Promise<void> {}
