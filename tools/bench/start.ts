import { createHome, removeHome, startApplication } from "../../test/application/startApplication.ts";
import { bundleApplication } from "../bundle.mjs";

/** From the start of the program to the page that can be used, as a user has it every day but the first. */
await bundleApplication();
const home = createHome();
const times: number[] = [];
for (let start = 0; start < 6; start += 1) {
	const startedAt = Date.now();
	const { page, close } = await startApplication(home);
	await page.waitForLoadState("load");
	const usableAt = await page.evaluate(
		() => performance.timeOrigin + (performance.getEntriesByType("navigation")[0]?.duration ?? 0),
	);
	times.push(Math.round(usableAt - startedAt));
	await close();
}
removeHome(home);
const [first, ...others] = times;
console.log(`first start ${first} ms, then ${others.sort((a, b) => a - b).join(", ")} ms`);
