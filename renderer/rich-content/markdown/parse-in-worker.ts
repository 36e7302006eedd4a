import type { Root } from "mdast";
import { askWorker } from "../ask-worker.ts";
import { READING_MS } from "./effort.ts";

/**
 * Parses a text that is longer than `READ_AT_ONCE` in a worker. Undefined for one that should be shown as it was
 * written.
 */
export async function parseInWorker(text: string, signal?: AbortSignal): Promise<Root | undefined> {
  try {
    const worker = new Worker(new URL("./markdown.worker.ts", import.meta.url), { type: "module" });
    return await askWorker<Root | undefined>(worker, text, { ms: READING_MS, signal });
  } catch {
    return undefined;
  }
}
