// Determines the folder of the build, and whether the build is up to date. This is plain JavaScript, so that a second
// start needn't compile anything.
import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { ROOT, trueName } from "../run.mjs";

/**
 * The folder of the build. `QUORVEL_BUILD=NAME` selects another one, so that a build doesn't change a running program.
 */
export const BUILD_FOLDER = join(ROOT, [".build", process.env.QUORVEL_BUILD].filter(Boolean).join("-"));
export const ENTRY = join(BUILD_FOLDER, "main", "entry.js");

const RECORD = join(BUILD_FOLDER, "sources.json");

/**
 * A file's size and the time when it was written. Its other attributes aren't compared, since synchronisation and virus
 * scanners change them.
 * @param {string} path
 */
function versionOf(path) {
  const status = statSync(path, { throwIfNoEntry: false });
  return status && { size: status.size, writtenAt: status.mtimeMs };
}

/**
 * @param {Iterable<string>} sources every file that the build read
 * @param {number} startedAt
 */
export function recordBuild(sources, startedAt) {
  const versions = Array.from(sources, (path) => {
    const version = versionOf(path);
    // If the file was changed during the build, the build may have read its earlier content.
    return [path, version && version.writtenAt < startedAt ? version : null];
  });
  writeFileSync(RECORD, JSON.stringify({ root: ROOT, versions }));
}

/** Whether there is a whole build, though it may be out of date. */
export const hasBuild = () => existsSync(RECORD);

export function isBuilt() {
  try {
    /** @type {{ root: string, versions: [path: string, version: ReturnType<typeof versionOf> | null][] }} */
    const { root, versions } = JSON.parse(readFileSync(RECORD, "utf8"));
    return (
      (root === ROOT || trueName(root) === trueName(ROOT)) &&
      versions.every(([path, known]) => {
        const now = versionOf(path);
        return now !== undefined && now.size === known?.size && now.writtenAt === known.writtenAt;
      })
    );
  } catch {
    return false;
  }
}
