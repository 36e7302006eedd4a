/** Reads the parts of a workbook as text, and inserts text into them. Unchanged parts keep their compressed data. */
import { bufferView, contentOfSync, type ListedEntry, listZip, writeZip, type ZipEntry } from "../ooxml/index.ts";

/** The entries in the order of the file. */
export type WorkbookPackage = Map<string, ListedEntry | ZipEntry>;

export function openWorkbookPackage(bytes: Uint8Array): WorkbookPackage {
  return listZip(bytes);
}

/**
 * Reads a part with one character for each byte, so that it can be written back in any encoding. Everything that is
 * searched or added here is ASCII.
 */
export function readPart(workbook: WorkbookPackage, path: string): string | undefined {
  const entry = workbook.get(path);
  return entry && bufferView("data" in entry ? contentOfSync(entry) : entry.bytes).toString("latin1");
}

export function writePart(workbook: WorkbookPackage, path: string, text: string): void {
  workbook.set(path, { path, bytes: Buffer.from(text, "latin1") });
}

export function packWorkbook(workbook: WorkbookPackage): Promise<Uint8Array> {
  return writeZip([...workbook.values()]);
}
