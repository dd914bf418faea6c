/*
 * Starts the application on a desktop built before Electron is ready.
 */
import { startApplication } from "../../main.ts";
import { createElectronDesktop } from "./electronDesktop.ts";

await startApplication(createElectronDesktop());
