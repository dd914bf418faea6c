/*
 * Carries the page's requests and the main process's pushes over Electron's IPC, and offers an
 * undo to the page first.
 */
import { contextBridge, ipcRenderer, webUtils } from "electron";
import { createBridge } from "../../bridge.ts";
import { undoInPage } from "./pageUndo.ts";
import { MEDIA_SCHEME, UNDO_CHANNEL } from "./wireFormat.ts";

/** Runs isolated from the page and gives it the object `gigLoom`, the page's only way out. */
contextBridge.exposeInMainWorld(
	"gigLoom",
	createBridge({
		mediaAddress: `${MEDIA_SCHEME}://stem/?p=`,
		async ask(channel, payload) {
			const { value, error } = await ipcRenderer.invoke(channel, payload);
			// Compared with undefined, so that a failure with an empty message still throws.
			if (error !== undefined) throw new Error(error);
			return value;
		},
		listen<Payload>(channel: string, listener: (payload: Payload) => void) {
			const forward = (_event: Electron.IpcRendererEvent, payload: Payload) => listener(payload);
			ipcRenderer.on(channel, forward);
			// Only the same function object that was added can be removed, hence `forward`.
			return () => ipcRenderer.off(channel, forward);
		},
		getPathForFile: async (file) => webUtils.getPathForFile(file),
	}),
);

ipcRenderer.on(UNDO_CHANNEL, () => {
	if (!undoInPage()) ipcRenderer.send(UNDO_CHANNEL);
});
