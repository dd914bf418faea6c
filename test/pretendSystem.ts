/** Lets the program take this system for another one until the hook runs. */
export function pretendSystem(platform: NodeJS.Platform, hook: (restore: () => void) => void): void {
	const own = process.platform;
	Object.defineProperty(process, "platform", { value: platform });
	hook(() => Object.defineProperty(process, "platform", { value: own }));
}
