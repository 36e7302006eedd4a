import { join } from "node:path";
import { defineConfig } from "vitest/config";
import { PATIENCE_MS } from "./e2e/driver/waiting.ts";
import { gridForTests } from "./scripts/grid-for-tests.ts";
import { patchPackages } from "./scripts/patches.mjs";
import { RUN_ENVIRONMENT, RUN_FOLDER } from "./scripts/run-folder.ts";
import "./scripts/true-listings.ts";

await patchPackages();

/**
 * Each of their files gets a process of its own. The grid's packages extend each other's classes as they load, and tests
 * that run a scripted clock to its end would wait for whatever an earlier file left running.
 */
const ALONE = [
  "renderer/workbook",
  "xlsx-runtime/host",
  "xlsx-runtime/sidecar",
  "xlsx-runtime/functions",
  "main/window",
];

/** A number of a project's own would win over the one that the command names. */
const isLimited = process.argv.some((argument) => /^--max-?workers/i.test(argument));

const common = {
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: PATIENCE_MS } },
  env: { ...RUN_ENVIRONMENT, QUORVEL_LOG_DIR: join(RUN_FOLDER, "logs") },
  globalSetup: "scripts/run-folder.ts",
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
          // Loading the engine anew for each file would take as long as the tests do.
          isolate: false,
          restoreMocks: true,
        },
      },
      {
        plugins: [gridForTests()],
        test: {
          ...common,
          name: "alone",
          include: ALONE.map((folder) => `${folder}/**/*.test.{ts,tsx}`),
          restoreMocks: true,
        },
      },
      // These wait on real browsers, so they get the machine to themselves afterwards.
      { test: { ...common, name: "packages", include: ["packages/**/*.test.ts"], sequence: { groupOrder: 1 } } },
      {
        test: {
          ...common,
          name: "e2e",
          include: ["e2e/**/*.test.ts"],
          globalSetup: [common.globalSetup, "e2e/driver/build-first.ts"],
          isolate: false,
          // Each test runs a main process and a browser, which between them keep little more than one processor busy.
          ...(!isLimited && { maxWorkers: "75%" }),
          sequence: { groupOrder: 2 },
          // Each wait has a limit of its own. This one only ends a test that hangs elsewhere.
          testTimeout: 900_000,
          hookTimeout: 300_000,
        },
      },
    ],
  },
});
