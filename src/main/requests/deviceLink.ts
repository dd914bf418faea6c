import { isRecord } from "../../core/isRecord.ts";
import { createM4LUdpBridge, type M4LUdpBridge } from "../../remote/m4lUdpBridge.ts";
import { pushes, requests } from "../bridge.ts";
import type { Desktop } from "../desktop/desktop.ts";

/** The page's way to the device in Live. The link is open only between the page's start and stop. */
export function registerDeviceLink(
	desktop: Pick<Desktop, "answer" | "pushToAll" | "onBeforeQuit">,
	bridge: M4LUdpBridge = createM4LUdpBridge(),
): void {
	desktop.answer(requests.startM4LBridge, bridge.startBridge);
	desktop.answer(requests.stopM4LBridge, bridge.stopBridge);
	desktop.answer(requests.getM4LBridgeStatus, bridge.getBridgeStatus);
	desktop.answer(requests.sendM4LBridgeMessage, async (payload) => {
		const { message = payload } = payload;
		return isRecord(message) ? bridge.sendMessage(message) : { ok: false, status: "invalid_message" };
	});
	desktop.answer(requests.getM4LBridgeDebug, ({ clear }) => {
		if (clear === true) bridge.clearDebugLog();
		return { status: bridge.getBridgeStatus(), log: bridge.getDebugLog() };
	});

	const stopForwarding = bridge.onMessage((event) => desktop.pushToAll(pushes.onM4LBridgeMessage, event));
	desktop.onBeforeQuit(async () => {
		stopForwarding();
		// Nobody waits for it: the end of the program closes the link too.
		bridge.stopBridge();
	});
}
