/** Reads one document after the other, for `read-in-thread.ts`. */
import { parentPort } from "node:worker_threads";
import { parseOpenXmlAttachment } from "../../ooxml/index.ts";
import { errorMessage } from "../../shared/index.ts";
import { loadWorkbookText } from "../../xlsx-runtime/sidecar/index.ts";
import { pdfText, shownPages } from "./pdf/index.ts";
import type { Answer, Reader, Request } from "./read-in-thread.ts";

const READERS = {
  pdfText,
  shownPages,
  parseOpenXmlAttachment,
  deckText: async (bytes: Uint8Array) => (await import("../../pptx-runtime/deck-text/index.ts")).deckText(bytes),
  workbookText: async (bytes: Uint8Array, name: string) => (await loadWorkbookText()).workbookText(bytes, name),
};
export type Readers = typeof READERS;

async function read({ reader, given }: Request<Reader>): Promise<Answer<Reader>> {
  try {
    // `reader` and `given` match each other, which TypeScript can't follow through a union.
    const work = READERS[reader] as (...given: unknown[]) => ReturnType<Readers[Reader]>;
    return { result: await work(...given) };
  } catch (error) {
    return { error: errorMessage(error) };
  }
}

parentPort?.on("message", async (request) => parentPort?.postMessage(await read(request)));
