/** Stores files from the answers of connectors' tools, so that agents and people can find them. */
import { mkdir, writeFile } from "node:fs/promises";
import { join, parse } from "node:path";
import { errorCode } from "../../shared/index.ts";
import { liesIn, pathFrom, realLocation, recordMadeFile, safeFileName } from "../files/index.ts";
import type { TurnContext } from "../tools/index.ts";

/** Stores a file. Returns its path relative to the project folder. */
export type KeepFile = (name: string, bytes: Uint8Array) => Promise<string>;

/**
 * Returns a function that stores such files. Those that a tool has created are results. Others, such as pictures of a
 * web page, are stored separately.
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
      recordMadeFile(backend, thread, path);
      if (isResult) written.add(path);
      return pathFrom(projectPath, path);
    }
  };
}
