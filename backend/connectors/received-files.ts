/** Files that a connector's tool answers, kept where the agent and the person find them. */
import { mkdir, writeFile } from "node:fs/promises";
import { join, parse } from "node:path";
import { errorCode } from "../../shared/index.ts";
import { liesIn, noteMade, pathFrom, realLocation, safeFileName } from "../files/index.ts";
import type { TurnContext } from "../tools/index.ts";

/** Returns the path from the project folder. */
export type KeepFile = (name: string, bytes: Uint8Array) => Promise<string>;

/**
 * Stores the files that a tool answers. Files that it has made are results; others, such as pictures of a web page, are
 * kept apart from those.
 */
export function keepingFiles({ backend, thread, written }: TurnContext, isResult: boolean): KeepFile {
  return async (name, bytes) => {
    const { projectPath } = thread;
    const folder = await realLocation(join(projectPath, "output", isResult ? "" : "received"));
    if (!liesIn(projectPath, folder)) throw new Error("output/ leads out of the project folder");
    await mkdir(folder, { recursive: true });
    const { name: stem, ext } = parse(safeFileName(name));
    for (let count = 0; ; count++) {
      const path = join(folder, `${stem}${count > 0 ? ` (${count})` : ""}${ext}`);
      try {
        await writeFile(path, bytes, { flag: "wx" });
      } catch (error) {
        if (errorCode(error) === "EEXIST") continue;
        throw error;
      }
      noteMade(backend, thread, path);
      if (isResult) written.add(path);
      return pathFrom(projectPath, path);
    }
  };
}
