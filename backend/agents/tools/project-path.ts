import { realpath } from "node:fs/promises";
import { isAbsolute, relative, resolve, sep } from "node:path";
import { unlessMissing } from "../../../pptx-runtime/src/host-services/index.ts";

/** The real path of something that exists in the project folder. Neither `..` nor a link leads out of it. */
export async function projectEntry(projectPath: string, path: string): Promise<string> {
  const outside = new Error(`${path} lies outside the project folder`);
  // Before the disk is asked, which would tell what exists out there, or call on a network share.
  const named = resolve(projectPath, path);
  if (!liesIn(projectPath, named)) throw outside;
  const real = await unlessMissing(realpath(named));
  if (!real) throw new Error(`${path} does not exist`);
  if (!liesIn(await realpath(projectPath), real)) throw outside;
  return real;
}

function liesIn(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way.split(sep)[0] !== ".." && !isAbsolute(way);
}
