import { readFile } from "node:fs/promises";
import { z } from "zod";
import { UPLOAD_MAX_BYTES } from "../../shared/conversation/index.ts";
import { MIB } from "../../shared/index.ts";
import { documentText, extensionOf, isKnown, notePieceRead, pieceOf, readApart, shownPicture } from "../files/index.ts";
import { isPictureName, readPicture } from "../models/index.ts";
import type { ToolResult } from "../office/index.ts";
import { fileStatus, pathInput, reach } from "./reach.ts";
import { defineTool } from "./tool.ts";

export const readProjectFile = defineTool({
  name: "read_file",
  description:
    "Reads a text file, or the text of a .docx, .pptx, .xlsx, .xls or .pdf, long ones in pieces. A PNG, JPEG, GIF or WebP picture is shown to you, and so are a PDF's pages that have no text, such as scans.",
  input: z.object({
    path: pathInput,
    offset: z.int().min(0).optional().describe("The character at which to begin"),
    page: z.int().min(1).optional().describe("Shows a PDF's scanned pages, from this one on"),
  }),
  async run({ path, offset = 0, page }, context) {
    const { maxBytes } = context;
    const real = await reach(context, path, "read-outside");
    const { size } = await fileStatus(context, real, path);
    if (isPictureName(real)) {
      const shown = await shownPicture(context.backend, context.thread, real);
      return { output: `The picture ${path}`, images: [await readPicture(shown)] };
    }
    if (size > UPLOAD_MAX_BYTES) throw new Error(`${path} is larger than ${UPLOAD_MAX_BYTES / MIB} MiB`);
    const bytes = await readFile(real, { signal: context.signal });
    if (extensionOf(real) === "pdf") {
      const words = page === undefined ? await readApart("pdfText", [bytes], context.signal) : undefined;
      return words === undefined ? showScan(path, bytes, page ?? 1, context.signal) : pieceOf(words, offset, maxBytes);
    }
    const text = await documentText(real, bytes, context.signal);
    if (text === undefined)
      throw new Error(`${path} is no text, no document that can be read, and no PNG, JPEG, GIF or WebP picture`);
    if (!isKnown(context.backend, context.thread, real, bytes)) context.unread.add(real);
    notePieceRead(context.backend, context.thread, real, { content: bytes, text, offset, maxBytes });
    return pieceOf(text, offset, maxBytes);
  },
});

async function showScan(path: string, bytes: Buffer, first: number, signal: AbortSignal): Promise<ToolResult> {
  const { images, numbers, pageCount } = await readApart("scannedPages", [bytes, first], signal);
  const last = numbers.at(-1);
  if (!last) throw new Error(`${path} has no scanned page from page ${first} on. It has ${pageCount} pages`);
  const more = last < pageCount ? ` It has ${pageCount} pages; go on with page ${last + 1}.` : "";
  return { output: `Pictures of page ${numbers.join(", ")} of ${path}.${more}`, images };
}
