import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";

const CORPUS_FOLDER = process.env.QUORVEL_CORPUS ?? resolve(import.meta.dirname, "../../../shared/corpus/pptx");

export interface CorpusDeck {
  readonly name: string;
  readonly path: string;
  readonly bytes: Uint8Array;
}

/** Real presentations, some of which are damaged on purpose. Empty if the folder is missing, as in a new clone. */
export function corpusDecks(): CorpusDeck[] {
  if (!existsSync(CORPUS_FOLDER)) return [];
  return readdirSync(CORPUS_FOLDER)
    .filter((name) => name.endsWith(".pptx"))
    .sort()
    .map((name) => {
      const path = join(CORPUS_FOLDER, name);
      return { name, path, bytes: readFileSync(path) };
    });
}
