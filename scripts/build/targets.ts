/** Lists everything that is built, each with its Vite configuration. */

import { basename, dirname, join } from "node:path";
import react from "@vitejs/plugin-react";
import type { InlineConfig } from "vite";
import { ROOT, sourceFiles } from "../source-files.ts";
import { asciiScripts } from "./ascii-scripts.ts";
import { droppableConstants } from "./droppable.ts";
import { evaluated } from "./evaluated.ts";
import { BUILD_FOLDER } from "./folder.mjs";
import { iconFiles } from "./icon-files.ts";
import { lazyConstants } from "./lazy-constants.ts";
import { lighterPackages } from "./lighter-packages.ts";
import { loadNext } from "./load-next.ts";
import { mediaTypes } from "./media-types.ts";
import { routeAddresses } from "./route-addresses.ts";
import { singleFile } from "./single-file.ts";
import { UNBUNDLED } from "./unbundled.ts";
import { workerPackages } from "./worker-packages.ts";

/** The pages, with their folders. The entry is the folder's `index.html`, unless another file is given. */
export const PAGES = {
  splash: "splash",
  slides: "renderer/slides",
  workbook: "renderer/workbook",
  recovery: "recovery",
  pet: "pet",
  "close-dialog": "renderer/close-dialog",
  conversation: "renderer/pages",
};

export const PAGE_FILES: Readonly<Record<string, string>> = { workbook: "xlsx-native.html" };

/** The version of the browser in which the pages run. */
const BROWSER = "chrome120";

interface SplitPage {
  readonly first: RegExp;
  readonly next: RegExp;
  /**
   * Separate parts of the `first` chunk (`below`) and of the `next` one (`beside`), in the order of their dependencies.
   * The browser parses them in parallel.
   */
  readonly below?: readonly RegExp[];
  readonly beside?: readonly RegExp[];
}

/**
 * The pages that are split into two parts: the code for the first screen, and the code that the browser downloads and
 * compiles meanwhile.
 */
const SPLIT_PAGES: Readonly<Record<string, SplitPage>> = {
  conversation: {
    below: [/\/node_modules\/react-dom\//, /\/node_modules\/(react-router|zod)\//],
    first: /pages\/main\.tsx$/,
    next: /pages\/first-screen\.tsx$/,
  },
  slides: { first: /slides\/main\.tsx$/, next: /slides\/start\/start-page\.tsx$/ },
  workbook: {
    first: /workbook\/main\.tsx$/,
    next: /workbook\/window\/show-window\.tsx$/,
    beside: [
      /@univerjs\/(engine-render|engine-formula)\//,
      /@univerjs\/(docs-ui|ui)\//,
      /@univerjs\/(sheets-ui|sheets-formula-ui)\//,
    ],
  },
};

const COMMON = { configFile: false, envDir: false, logLevel: "warn", publicDir: false } as const satisfies InlineConfig;

/** Warnings that are switched off: the duration of the build, and a directive for a compiler that we don't use. */
const CHECKS = { bundlerTimings: false, moduleLevelDirective: false };

export function page(name: string, folder: string): InlineConfig {
  const split = SPLIT_PAGES[name];
  const first = split && [...(split.below ?? []), split.first];
  const inOrder = split && first && [...first, ...(split.beside ?? []), split.next];
  // Each group includes its dependencies, unless an earlier group has them.
  const groups = inOrder?.map((test, at) => ({
    name: first?.includes(test) ? "first" : "next",
    test,
    priority: inOrder.length - at,
  }));
  return {
    ...COMMON,
    root: join(ROOT, folder),
    // The backend returns the same page for all routes of the conversation, so its addresses must be absolute.
    base: name === "conversation" ? "/" : "./",
    publicDir: "public",
    plugins: [
      react(),
      iconFiles(),
      lighterPackages,
      routeAddresses,
      // Most of this page is the grid's code. A few Chinese texts would double its size in memory.
      name === "workbook" && asciiScripts,
      name === "splash" && singleFile(),
      split && loadNext("next"),
    ],
    // Workers also load rarely used modules only when they need them. Most start for each file anew, so they leave out
    // the schemas that they don't use.
    worker: {
      format: "es",
      plugins: () => [workerPackages, droppableConstants],
      rolldownOptions: { treeshake: { manualPureFunctions: ["z"] } },
    },
    build: {
      outDir: join(BUILD_FOLDER, "pages", name),
      emptyOutDir: true,
      target: BROWSER,
      modulePreload: { polyfill: false },
      reportCompressedSize: false,
      // The chunks are read from the disk, so their size matters less.
      chunkSizeWarningLimit: 4000,
      rolldownOptions: {
        input: join(ROOT, folder, PAGE_FILES[name] ?? "index.html"),
        checks: CHECKS,
        ...(groups && { output: { codeSplitting: { groups } } }),
      },
    },
  };
}

function bridge(entry: string): InlineConfig {
  const name = basename(dirname(entry));
  return {
    ...COMMON,
    root: ROOT,
    define: { "process.env.NODE_ENV": '"production"' },
    plugins: [evaluated, droppableConstants, lazyConstants],
    build: {
      outDir: join(BUILD_FOLDER, "bridges"),
      emptyOutDir: false,
      target: BROWSER,
      reportCompressedSize: false,
      lib: { entry, name: name.replaceAll("-", "_"), formats: ["iife"], fileName: () => `${name}.js` },
      rolldownOptions: { checks: CHECKS, treeshake: { moduleSideEffects: false, manualPureFunctions: ["z"] } },
    },
  };
}

/** Builds programs for Node. They aren't minified, since the platform sends functions to pages as text. */
export function nodePrograms(folder: string, input: Record<string, string>): InlineConfig {
  return {
    ...COMMON,
    root: ROOT,
    plugins: [mediaTypes, asciiScripts],
    ssr: { noExternal: true, external: UNBUNDLED },
    build: {
      ssr: true,
      outDir: join(BUILD_FOLDER, folder),
      emptyOutDir: true,
      target: "node20",
      minify: false,
      rolldownOptions: {
        input,
        checks: CHECKS,
        output: { entryFileNames: "[name].js", chunkFileNames: "[name]-[hash].js", comments: false },
      },
    },
  };
}

export function targets(): Record<string, InlineConfig> {
  const sources = sourceFiles();
  const bridges = sources.filter((path) => /^bridges\/[^/]+\/main\.ts$/.test(path));
  const workers = sources.filter((path) => /^(main|backend|xlsx-runtime)\/.*\.worker\.ts$/.test(path));
  const workerInput = Object.fromEntries(workers.map((path) => [basename(path, ".worker.ts"), path]));
  return {
    "main process": nodePrograms("main", { entry: "entry.ts" }),
    backend: nodePrograms("backend", { main: "backend/main.ts" }),
    "spreadsheet sidecar": nodePrograms("xlsx-sidecar", { main: "xlsx-runtime/sidecar/main.ts" }),
    "service host": nodePrograms("service-host", { main: "packages/service-host/main.ts" }),
    ...(workers.length > 0 && { workers: nodePrograms("workers", workerInput) }),
    ...Object.fromEntries(bridges.map((path) => [`${basename(dirname(path))} bridge`, bridge(path)])),
    ...Object.fromEntries(Object.entries(PAGES).map(([name, folder]) => [`${name} page`, page(name, folder)])),
  };
}
