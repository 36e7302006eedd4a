// Where the build goes, and whether it is still that of the sources. Plain JavaScript: a second start compiles nothing.
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { ROOT } from "../run.mjs";

/** `QUORVEL_BUILD=NAME` keeps a build of its own, for working beside a running program. */
export const BUILD_FOLDER = join(ROOT, [".build", process.env.QUORVEL_BUILD].filter(Boolean).join("-"));
export const ENTRY = join(BUILD_FOLDER, "main", "entry.js");

const RECORD = join(BUILD_FOLDER, "sources.json");

/** @param {string} path */
function changedAt(path) {
  return statSync(path, { throwIfNoEntry: false })?.ctimeMs ?? Number.POSITIVE_INFINITY;
}

/**
 * @param {Iterable<string>} sources every file that the build read
 * @param {number} startedAt
 */
export function recordBuild(sources, startedAt) {
  writeFileSync(RECORD, JSON.stringify({ root: ROOT, startedAt, sources: [...sources] }));
}

export function isBuilt() {
  try {
    const { root, startedAt, sources } = JSON.parse(readFileSync(RECORD, "utf8"));
    return root === ROOT && sources.every((/** @type {string} */ path) => changedAt(path) < startedAt);
  } catch {
    return false;
  }
}
