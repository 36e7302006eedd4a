import { realpath } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, relative, sep } from "node:path";
import { errorCode, isOneOf } from "../../shared/index.ts";

/** A folder lies in itself. Links are not followed. */
export function liesIn(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way.split(sep)[0] !== ".." && !isAbsolute(way);
}

/** With "/" on every system. */
export function pathFrom(folder: string, path: string): string {
  return relative(folder, path).replaceAll(sep, "/");
}

/** Links are followed as far as the path exists. */
export async function realLocation(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if (!isOneOf(errorCode(error), ["ENOENT", "ENOTDIR"]) || dirname(path) === path) throw error;
    return join(await realLocation(dirname(path)), basename(path));
  }
}
