import { realpath } from "node:fs/promises";
import { basename, dirname, join, relative, sep } from "node:path";
import { errorCode, isOneOf } from "../../shared/index.ts";

export { liesIn } from "../../machine/index.ts";

/** The path relative to `folder`, with "/" on every system. */
export function pathFrom(folder: string, path: string): string {
  return relative(folder, path).replaceAll(sep, "/");
}

/** Resolves links in as much of the path as exists. */
export async function realLocation(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if (!isOneOf(errorCode(error), ["ENOENT", "ENOTDIR"]) || dirname(path) === path) throw error;
    return join(await realLocation(dirname(path)), basename(path));
  }
}
