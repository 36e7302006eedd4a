import { join } from "node:path";
import { defineConfig } from "vitest/config";
import { PATIENCE_MS } from "./e2e/driver/waiting.ts";
import { bundleForTests } from "./scripts/bundle-for-tests.ts";
import { patchPackages } from "./scripts/patches.mjs";
import { RUN_ENVIRONMENT, RUN_FOLDER } from "./scripts/run-folder.ts";
import "./scripts/true-listings.ts";

await patchPackages();

/**
 * Each of these test files runs in its own process. The packages of the grid extend each other's classes when they are
 * loaded, and tests with fake timers would also run what an earlier file has left. The package that reads PDFs replaces
 * `JSON.stringify` by a function that takes 20 times as long.
 */
const ALONE = [
  "backend/files/pdf",
  "renderer/workbook",
  "xlsx-runtime/host",
  "xlsx-runtime/sidecar",
  "xlsx-runtime/functions",
  "main/window",
];

/** Whether the command limits the number of workers. A project's own limit would override that. */
const isLimited = process.argv.some((argument) => /^--max-?workers/i.test(argument));

const common = {
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: PATIENCE_MS } },
  env: { ...RUN_ENVIRONMENT, QUORVEL_LOG_DIR: join(RUN_FOLDER, "logs") },
  globalSetup: "scripts/run-folder.ts",
};

/** These tests start real browsers, so they run after the others, which would fill the processor beside them. */
const withBrowsers = {
  sequence: { groupOrder: 1 },
  // Each test runs a main process and a browser. Together, they need little more than one processor core.
  ...(!isLimited && { maxWorkers: "75%" }),
};

export default defineConfig({
  test: {
    reporters: ["dot"],
    projects: [
      {
        test: {
          ...common,
          name: "program",
          include: ["**/*.test.{ts,tsx}"],
          exclude: ["**/node_modules", "packages", "e2e", ".build*", ...ALONE],
          // Loading the engine again for each file would take as long as the tests themselves.
          isolate: false,
          restoreMocks: true,
        },
      },
      {
        plugins: [bundleForTests()],
        test: {
          ...common,
          name: "alone",
          include: ALONE.map((folder) => `${folder}/**/*.test.{ts,tsx}`),
          restoreMocks: true,
        },
      },
      { test: { ...common, ...withBrowsers, name: "packages", include: ["packages/**/*.test.ts"] } },
      {
        test: {
          ...common,
          ...withBrowsers,
          name: "e2e",
          include: ["e2e/**/*.test.ts"],
          globalSetup: [common.globalSetup, "e2e/driver/build-first.ts"],
          setupFiles: "e2e/driver/after-failures.ts",
          isolate: false,
          // Each step of a test has its own time limit. This one is for tests that hang elsewhere.
          testTimeout: 900_000,
          hookTimeout: 300_000,
        },
      },
    ],
  },
});
