/*
 * Starts the application with the browser host as its desktop.
 */
import { startApplication } from "../../main.ts";
import { createBrowserHost } from "./browserHost.ts";

await startApplication(createBrowserHost());
