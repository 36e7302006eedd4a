import { readdirSync } from "node:fs";
import { join, resolve } from "node:path";

export const ROOT = resolve(import.meta.dirname, "..");

/** The project's TypeScript files, as paths from its root with forward slashes. */
export function sourceFiles(folder = ""): string[] {
  return readdirSync(join(ROOT, folder), { withFileTypes: true }).flatMap((entry) => {
    if (entry.name.startsWith(".") || entry.name === "node_modules") return [];
    if (entry.isDirectory()) return sourceFiles(`${folder}${entry.name}/`);
    return /\.tsx?$/.test(entry.name) ? [folder + entry.name] : [];
  });
}
