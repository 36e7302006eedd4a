/**
 * Changes installed packages as `patches/` says, once for pages, programs and tests alike. Plain JavaScript: a second start
 * compiles nothing.
 */
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { ROOT } from "./run.mjs";

const FOLDER = join(ROOT, "patches");
/** Which patches have been applied, and to which files. It is written anew whenever they change. */
export const PATCH_RECORD = join(ROOT, "node_modules", ".patched");

/** The file as it was installed. Changed patches begin with it anew, and it goes where its package is installed again. */
const originalOf = (/** @type {string} */ file) => join(ROOT, `${file}.original`);
const isKept = (/** @type {string} */ file) => existsSync(originalOf(file));

/** @param {string} file */
function readInstalled(file) {
  const text = readFileSync(join(ROOT, file), "utf8");
  // Another process may have patched it a moment ago, and keeps the original first.
  return isKept(file) ? readFileSync(originalOf(file), "utf8") : text;
}

/** @returns {{ version?: string, files: string[] }} */
function readRecord() {
  try {
    return JSON.parse(readFileSync(PATCH_RECORD, "utf8"));
  } catch {
    return { files: [] };
  }
}

/** Does nothing where all is patched already. Throws where a patch doesn't fit what is installed, and then changes nothing. */
export async function patchPackages() {
  const names = readdirSync(FOLDER).filter((name) => name.endsWith(".patch"));
  const patches = names.sort().map((name) => ({ name, text: readFileSync(join(FOLDER, name), "utf8") }));
  const version = createHash("sha256").update(JSON.stringify(patches)).digest("hex");
  const record = readRecord();
  if (record.version === version && record.files.every(isKept)) return;

  // Files that no patch changes any more become what they were.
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
 * The changes of a patch, each with all of its lines before and after. These tell its place, and the numbers of the lines
 * don't count, so that a patch can be edited by hand.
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
 * Puts a new file into the place of the old one, which other checkouts may share by a hard link, or a test may be reading.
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
      // On Windows, a virus scanner may hold either file for a moment.
      if (triesLeft === 0) throw error;
      await pause(100);
    }
  }
}
