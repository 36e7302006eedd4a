import { lstatSync, readdirSync } from "node:fs";
import { join, resolve } from "node:path";

export const ROOT = resolve(import.meta.dirname, "..");

/**
 * Lists the project's TypeScript files, or those whose name matches `named`, as paths relative to its root with forward
 * slashes.
 */
export function sourceFiles(folder = "", named = /\.tsx?$/): string[] {
  return readdirSync(join(ROOT, folder), { withFileTypes: true }).flatMap((entry) => {
    if (entry.name.startsWith(".") || entry.name === "node_modules") return [];
    // In a folder that is synchronised by a cloud drive, Windows lists all entries as links.
    const isFolder = entry.isSymbolicLink()
      ? lstatSync(join(ROOT, folder, entry.name)).isDirectory()
      : entry.isDirectory();
    if (isFolder) return sourceFiles(`${folder}${entry.name}/`, named);
    return named.test(entry.name) ? [folder + entry.name] : [];
  });
}
