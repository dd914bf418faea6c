/*
 * Has Vitest call endApplications once the surrounding tests are through.
 */
import { afterAll } from "vitest";
import { endApplications } from "./startApplication.ts";

afterAll(endApplications);
