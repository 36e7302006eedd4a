/** The text of Word files, for a model to read. */
import { wordText } from "./word/index.ts";
import { readZip } from "./zip/index.ts";

export const MAX_EXTRACTED_CHARS = 4_000_000;

/** Undefined for other kinds of files. Throws an error for a damaged one. */
export async function parseOpenXmlAttachment(extension: string, bytes: Uint8Array): Promise<string | undefined> {
  if (extension !== "docx") return undefined;
  const text = wordText(await readZip(bytes));
  return text.length > MAX_EXTRACTED_CHARS ? `${text.slice(0, MAX_EXTRACTED_CHARS)}\n\n[truncated]` : text;
}
