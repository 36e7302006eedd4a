/**
 * Applies the changes in `patches/` to installed packages, for pages, programs and tests. This is plain JavaScript, so
 * that a second start needn't compile anything.
 */
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { ROOT } from "./run.mjs";

const FOLDER = join(ROOT, "patches");
/** The record of applied patches and changed files. It is rewritten whenever they change. */
export const PATCH_RECORD = join(ROOT, "node_modules", ".patched");

/**
 * The path of a copy of the original file, to which changed patches are applied. It is inside the package's folder, so
 * it is deleted when the package is installed again.
 */
const originalOf = (/** @type {string} */ file) => join(ROOT, `${file}.original`);
const isKept = (/** @type {string} */ file) => existsSync(originalOf(file));

/** @param {string} file */
function readInstalled(file) {
  const text = readFileSync(join(ROOT, file), "utf8");
  // Another process may have patched the file just now. It saves the original first.
  const original = isKept(file) ? readFileSync(originalOf(file), "utf8") : text;
  return original.replaceAll("\r\n", "\n");
}

/** @returns {{ version?: string, files: string[] }} */
function readRecord() {
  try {
    return JSON.parse(readFileSync(PATCH_RECORD, "utf8"));
  } catch {
    return { files: [] };
  }
}

/**
 * Applies all patches. Does nothing if they have been applied already. If a patch doesn't match the installed version,
 * this throws and changes nothing.
 */
export async function patchPackages() {
  const names = readdirSync(FOLDER).filter((name) => name.endsWith(".patch"));
  const patches = names.sort().map((name) => ({ name, text: readFileSync(join(FOLDER, name), "utf8") }));
  const version = createHash("sha256").update(JSON.stringify(patches)).digest("hex");
  const record = readRecord();
  if (record.version === version && record.files.every(isKept)) return;

  // If a file isn't changed by any patch any more, its original is restored.
  const texts = new Map(record.files.filter(isKept).map((file) => [file, readInstalled(file)]));
  const files = new Set();
  for (const { name, text } of patches) {
    for (const { file, own, changed } of changesIn(text)) {
      const pieces = `\n${texts.get(file) ?? readInstalled(file)}`.split(`\n${own}\n`);
      if (pieces.length !== 2) {
        const places = pieces.length === 1 ? "no place" : `${pieces.length - 1} places`;
        throw new Error(`patches/${name} finds ${places} in ${file} for:\n${own}`);
      }
      texts.set(file, pieces.join(`\n${changed}\n`).slice(1));
      files.add(file);
    }
  }
  for (const [file, text] of texts) {
    if (!isKept(file)) await replace(originalOf(file), readInstalled(file));
    await replace(join(ROOT, file), text);
  }
  await replace(PATCH_RECORD, JSON.stringify({ version, files: [...files] }));
}

/**
 * The changes in a patch, each with the old and the new lines. A change is located by its old lines and not by their
 * numbers, so that a patch can be edited by hand.
 * @param {string} patch
 */
function changesIn(patch) {
  let file = "";
  return patch
    .replace(/\n$/, "")
    .split(/\n(?=diff --git |--- a\/|@@ )/)
    .flatMap((part) => {
      const [first = "", ...lines] = part.split("\n");
      if (first.startsWith("--- a/")) file = lines[0]?.slice("+++ b/".length) ?? "";
      if (!first.startsWith("@@ ")) return [];
      const without = (/** @type {string} */ sign) =>
        lines.filter((line) => !line.startsWith(sign)).map((line) => line.slice(1));
      return [{ file, own: without("+").join("\n"), changed: without("-").join("\n") }];
    });
}

/**
 * Replaces a file by a new one, instead of writing to it: other checkouts may share the old file by a hard link, or a
 * test may be reading it.
 * @param {string} path
 * @param {string} text
 */
async function replace(path, text) {
  const draft = `${path}.${process.pid}`;
  writeFileSync(draft, text);
  for (let triesLeft = 20; ; triesLeft--) {
    try {
      return renameSync(draft, path);
    } catch (error) {
      // On Windows, a virus scanner may lock either file for a moment.
      if (triesLeft === 0) throw error;
      await pause(100);
    }
  }
}
