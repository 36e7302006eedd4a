/**
 * Bundles what test files import: the program, the grid and all other packages in one script. Each test file of the
 * workbook editor runs in its own process, and loading thousands of modules there took longer than most of the tests.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { isBuiltin } from "node:module";
import { basename, dirname, join, posix } from "node:path";
import { pathToFileURL } from "node:url";
import { build, normalizePath, type Plugin } from "vite";
import { asciiScripts } from "./build/ascii-scripts.ts";
import { lighterPackages } from "./build/lighter-packages.ts";
import { UNBUNDLED } from "./build/unbundled.ts";
import { importsOf } from "./imports.ts";
import { RUN_FOLDER } from "./run-folder.ts";
import { ROOT } from "./source-files.ts";

/** The test runner leaves scripts in a folder of this name to Node. */
const FOLDER = join(RUN_FOLDER, "node_modules", "program");

/** Packages that are loaded from their own folders. The tests and what they import must share the runner's functions. */
const APART = new RegExp(`^(vitest|${UNBUNDLED.join("|")})(/|$)`);
const TEST = /\.test\.tsx?$/;

/** Returns what a test file's import leads to: a file's path relative to the project's root, or a package's name. */
const targetOf = (specifier: string, test: string) =>
  specifier.startsWith(".")
    ? posix.relative(normalizePath(ROOT), posix.join(posix.dirname(test), specifier))
    : specifier;

function importedBy(test: string): string[] {
  const imports = importsOf(readFileSync(test, "utf8")).filter(({ isLoaded }) => isLoaded);
  const targets = imports.map(({ specifier }) => targetOf(specifier, test));
  return targets.filter((target) => !isBuiltin(target) && !APART.test(target));
}

/** Each target has a script of its own, which leads into the bundle. */
const scriptOf = (target: string) => join(FOLDER, `${target.replaceAll("/", "_")}.js`);

const leaveApart: Plugin = {
  name: "leave-apart",
  enforce: "pre",
  async resolveId(id, importer) {
    if (!APART.test(id)) return;
    // The bundle isn't in the project's folder, so Node wouldn't find a package by its name.
    const found = await this.resolve(id, importer, { skipSelf: true });
    return found && { id: pathToFileURL(found.id).href, external: true };
  },
};

/** Modules find other files from their own place, which isn't that of the bundle. */
const keepPlaces: Plugin = {
  name: "keep-places",
  transform(code, id) {
    if (id.includes("/node_modules/") || !code.includes("import.meta.")) return;
    return code
      .replaceAll("import.meta.url", JSON.stringify(pathToFileURL(id).href))
      .replaceAll("import.meta.dirname", JSON.stringify(dirname(id)));
  },
};

/** Returns the targets of all imports. */
async function bundle(tests: readonly string[]): Promise<Set<string>> {
  const targets = new Set(tests.flatMap(importedBy));
  await build({
    configFile: false,
    envDir: false,
    root: ROOT,
    mode: "test",
    logLevel: "error",
    publicDir: false,
    plugins: [leaveApart, keepPlaces, lighterPackages, asciiScripts],
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir: FOLDER,
      target: "node20",
      minify: false,
      sourcemap: true,
      rolldownOptions: {
        input: Object.fromEntries(Array.from(targets, (target) => [basename(scriptOf(target), ".js"), target])),
        preserveEntrySignatures: "strict",
        output: {
          entryFileNames: "[name].js",
          chunkFileNames: "[name].js",
          comments: false,
          codeSplitting: { groups: [{ name: "all", test: /./ }] },
          // As without a bundle, a module runs when it is first imported, and only in tests that import it.
          strictExecutionOrder: true,
        },
      },
    },
  });
  // Only for scripts called `.js` does the test runner find the names that packages in the older module format export.
  writeFileSync(join(FOLDER, "package.json"), '{ "type": "module" }');
  return targets;
}

/** Makes the bundle for the test files that run, when the first of them is loaded, and again before each further run. */
export function bundleForTests(): Plugin {
  let bundleAnew: () => Promise<Set<string>>;
  let bundled: Promise<Set<string>> | undefined;
  return {
    name: "bundle-for-tests",
    enforce: "pre",
    configureVitest({ project, vitest }) {
      bundleAnew = () => {
        bundled = bundle(vitest.state.getPaths().filter((path) => project.matchesTestGlob(path)));
        return bundled;
      };
      project.onTestsRerun(async () => void (await bundleAnew()));
    },
    async resolveId(id, importer = "") {
      if (!TEST.test(importer)) return;
      const target = targetOf(id, importer);
      return (await (bundled ?? bundleAnew())).has(target) ? scriptOf(target) : undefined;
    },
  };
}
