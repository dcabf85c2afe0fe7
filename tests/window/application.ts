import { afterAll } from "vitest";
import { closeApplications } from "./launch";

export * from "./launch";

// What a test leaves open is closed at the end of its file.
afterAll(closeApplications);
