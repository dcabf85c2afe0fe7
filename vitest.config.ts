import { defineConfig } from "vitest/config";
import { viteThreads } from "./scripts/threads.mjs";

export default defineConfig({
  plugins: [viteThreads],
  test: {
    include: ["tests/**/*.test.ts"],
    // Users live in Italian time; a test that passes only in UTC hides a wrong day.
    env: { TZ: "Europe/Rome" },
    testTimeout: 20_000,
  },
});
