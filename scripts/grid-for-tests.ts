/**
 * Prepares the packages of the grid for tests, so that Node.js can load them directly. Each test file of the workbook
 * editor runs in its own process, and converting the packages in each of them took longer than most of the tests.
 */
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build, type Plugin } from "vite";
import { PATCH_RECORD } from "./patches.mjs";
import { ROOT, sourceFiles } from "./source-files.ts";

const FOLDER = join(ROOT, "node_modules", ".grid-for-tests");
const IMPORTED = /(?:from|import) "(@univerjs\/[^"]+)"/g;

const fileOf = (name: string) => name.replaceAll("/", "_");

function importedPackages(): string[] {
  const sources = ["renderer/workbook/", "xlsx-runtime/"].flatMap((folder) => sourceFiles(folder));
  const texts = sources.map((path) => readFileSync(join(ROOT, path), "utf8"));
  return [...new Set(texts.flatMap((text) => [...text.matchAll(IMPORTED)].map(([, name = ""]) => name)))].sort();
}

/** Bundles the packages, unless that has been done since they were installed or patched. Returns the folder's path. */
async function bundleGrid(): Promise<string> {
  const names = importedPackages();
  const state = [names.join(), readFileSync(join(ROOT, "package-lock.json")), readFileSync(PATCH_RECORD)];
  const hash = createHash("sha256");
  for (const part of state) hash.update(part);
  const folder = join(FOLDER, hash.digest("hex").slice(0, 16));
  if (existsSync(folder)) return folder;

  // Another test run may be doing the same, so the folder gets its final name when it is complete.
  const unfinished = `${folder}-${process.pid}`;
  await build({
    configFile: false,
    root: ROOT,
    logLevel: "error",
    publicDir: false,
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir: unfinished,
      target: "node20",
      minify: false,
      rolldownOptions: {
        input: Object.fromEntries(names.map((name) => [fileOf(name), name])),
        // The packages extend each other's classes as they load.
        treeshake: false,
        preserveEntrySignatures: "strict",
        output: { entryFileNames: "[name].js", comments: false },
      },
    },
  });
  writeFileSync(join(unfinished, "package.json"), '{ "type": "module" }');
  if (existsSync(folder)) rmSync(unfinished, { recursive: true });
  else renameSync(unfinished, folder);
  const others = readdirSync(FOLDER).filter((name) => /^\w+$/.test(name) && !folder.endsWith(name));
  for (const name of others) rmSync(join(FOLDER, name), { recursive: true, force: true });
  return folder;
}

export async function gridForTests(): Promise<Plugin> {
  const folder = await bundleGrid();
  return {
    name: "grid-for-tests",
    enforce: "pre",
    resolveId: (id) => (id.startsWith("@univerjs/") ? join(folder, `${fileOf(id)}.js`) : undefined),
  };
}
