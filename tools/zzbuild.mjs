/*
 * Bundles the application and exits with an error if that fails.
 */
import { bundleApplication } from "./bundle.mjs";

await bundleApplication();
