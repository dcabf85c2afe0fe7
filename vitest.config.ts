import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["tests/**/*.test.ts"],
    globalSetup: "scripts/test-setup.mjs",
    // Users live in Italian time; a test that passes only in UTC hides a wrong day.
    env: { TZ: "Europe/Rome" },
    // Some tests start the whole application, on machines that are busy with others. What a test waits for in vain is
    // reported before the test itself runs out of time.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 20_000 } },
  },
});
