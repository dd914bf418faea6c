import { bundleApplication } from "../../tools/bundle.mjs";

/** The tests of this folder start the application as its users do. */
export default async function buildApplication(): Promise<void> {
	await bundleApplication();
}
