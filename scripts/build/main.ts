/** Builds the main process, its workers, the bridge scripts and the pages, all at the same time. */
import { existsSync, readdirSync, rmSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { build, type Plugin } from "vite";
import { PATCH_RECORD } from "../patches.mjs";
import { ROOT } from "../source-files.ts";
import { EXAMPLE_SOURCES, makeExamples } from "./examples.ts";
import { BUILD_FOLDER, recordBuild } from "./folder.mjs";
import { targets } from "./targets.ts";

// The test runner sets this to "test", which would select the slow development versions of the pages' libraries.
process.env.NODE_ENV = "production";

const startedAt = Date.now();
const sources = new Set([
  join(ROOT, "package-lock.json"),
  ...readdirSync(import.meta.dirname).map((name) => join(import.meta.dirname, name)),
  PATCH_RECORD,
  ...EXAMPLE_SOURCES,
]);

const noteSources: Plugin = {
  name: "note-sources",
  buildEnd() {
    for (const module of this.getModuleIds()) {
      // The id of a file that is imported as text ends in "?raw".
      const id = module.replace(/\?.*/s, "");
      if (isAbsolute(id) && !id.includes("node_modules") && existsSync(id)) sources.add(id);
    }
  },
};

// On Windows, a virus scanner or an editor may lock a file for a moment.
rmSync(BUILD_FOLDER, { recursive: true, force: true, maxRetries: 10 });
await Promise.all([
  makeExamples(join(BUILD_FOLDER, "examples")),
  ...Object.entries(targets()).map(async ([name, config]) => {
    await build({ ...config, plugins: [...(config.plugins ?? []), noteSources] });
    console.log(`Built the ${name}.`);
  }),
]);
recordBuild(sources, startedAt);
