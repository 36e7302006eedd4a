/** Extracts the text of office files, one after another, for `reading.ts`. */
import { parentPort } from "node:worker_threads";
import { parseOpenXmlAttachment } from "../../../../ooxml/index.ts";
import { loadWorkbookText } from "../../../../xlsx-runtime/sidecar/index.ts";

export interface OfficeFile {
  readonly extension: string;
  readonly bytes: Uint8Array;
}

async function textOf({ extension, bytes }: OfficeFile): Promise<string | undefined> {
  if (extension === "pptx") return (await import("../../../../pptx-runtime/deck-text/index.ts")).deckText(bytes);
  if (!extension.startsWith("xls")) return parseOpenXmlAttachment(extension, bytes);
  return (await loadWorkbookText()).workbookText(bytes, `workbook.${extension}`);
}

parentPort?.on("message", async (file: OfficeFile) => {
  // A broken file has no text.
  parentPort?.postMessage(await textOf(file).catch(() => null));
});
