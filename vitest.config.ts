import { defineConfig } from "vitest/config";

const patience = { testTimeout: 120_000, hookTimeout: 120_000 };

export default defineConfig({
  test: {
    reporters: ["dot"],
    projects: [
      {
        test: {
          ...patience,
          name: "program",
          include: ["**/*.test.{ts,tsx}"],
          exclude: ["**/node_modules", "packages", "e2e", ".build"],
          // Loading the engine anew for each file would take as long as the tests do.
          isolate: false,
          restoreMocks: true,
        },
      },
      // These wait on real browsers, so they get the machine to themselves afterwards.
      { test: { ...patience, name: "packages", include: ["packages/**/*.test.ts"], sequence: { groupOrder: 1 } } },
    ],
  },
});
