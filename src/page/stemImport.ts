export async function openFiles(): Promise<void> {}

export async function openFolder(): Promise<void> {}

export async function importDroppedFiles(_files: File[]): Promise<void> {}
