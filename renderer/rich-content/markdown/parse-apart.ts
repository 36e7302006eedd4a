import type { Root } from "mdast";
import { askWorker } from "../ask-worker.ts";
import { READING_MS } from "./effort.ts";

/** For a text longer than `READ_AT_ONCE`. Nothing for one that is better shown as it was written. */
export async function parseApart(text: string, signal?: AbortSignal): Promise<Root | undefined> {
  try {
    const worker = new Worker(new URL("./markdown.worker.ts", import.meta.url), { type: "module" });
    return await askWorker<Root | undefined>(worker, text, { ms: READING_MS, signal });
  } catch {
    return undefined;
  }
}
