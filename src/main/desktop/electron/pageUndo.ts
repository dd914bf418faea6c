/** Runs in the page. Behind the keys for undo it can have one of its own; false where it leaves them to the system. */
export function undoInPage(): boolean {
	const keys = new KeyboardEvent("keydown", { key: "z", ctrlKey: true, bubbles: true, cancelable: true });
	return !(document.activeElement ?? document).dispatchEvent(keys);
}
