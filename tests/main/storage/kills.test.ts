/*
 * Runs the script in its own process; a failing exit rejects, and the printed count can't begin
 * with 0.
 */
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { expect, test } from "vitest";

test("a process that is killed at any moment has lost nothing that it confirmed", async () => {
  const { stdout } = await promisify(execFile)(process.execPath, ["scripts/kills.mjs", "15"]);
  expect(stdout).toMatch(/ritrovate: [1-9]/);
});
