/**
 * Reads documents on a thread of their own. A small file can hold three million objects, and this process must keep
 * answering the pages and the desktop's watchdog.
 */
import { startThread, WorkThread } from "../../machine/index.ts";
import { errorCode } from "../../shared/index.ts";
import type { Readers } from "./document.worker.ts";
import { TOO_MUCH } from "./refusals.ts";

const MAX_READ_MS = 60_000;
const MAX_HEAP_MB = 1024;

export type Reader = keyof Readers;
export interface Request<Name extends Reader> {
  readonly reader: Name;
  readonly given: Parameters<Readers[Name]>;
}
export type Answer<Name extends Reader> =
  { readonly result: Awaited<ReturnType<Readers[Name]>> } | { readonly error: string };

const thread = new WorkThread<Request<Reader>, Answer<Reader>>(
  () => startThread("document", import.meta.url, { resourceLimits: { maxOldGenerationSizeMb: MAX_HEAP_MB } }),
  MAX_READ_MS,
);

/** Throws errors that are worded for the model. */
export async function readInThread<Name extends Reader>(
  reader: Name,
  given: Parameters<Readers[Name]>,
  signal?: AbortSignal,
): Promise<Awaited<ReturnType<Readers[Name]>>> {
  const answer = await thread.ask({ reader, given }, signal).catch((cause) => {
    const isTooMuch = cause?.name === "TimeoutError" || errorCode(cause) === "ERR_WORKER_OUT_OF_MEMORY";
    throw isTooMuch && !signal?.aborted ? new Error(TOO_MUCH, { cause }) : cause;
  });
  if ("error" in answer) throw new Error(answer.error);
  return answer.result as Awaited<ReturnType<Readers[Name]>>;
}
