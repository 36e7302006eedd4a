import { readFile } from "node:fs/promises";
import { z } from "zod";
import { UPLOAD_MAX_BYTES } from "../../shared/conversation/index.ts";
import { MIB } from "../../shared/index.ts";
import {
  extensionOf,
  fileText,
  isKnown,
  pieceOf,
  readInThread,
  recordPieceRead,
  shownPicture,
} from "../files/index.ts";
import { isPictureName, readPicture } from "../models/index.ts";
import type { ToolResult } from "../office/index.ts";
import { fileStatus, pathInput, reachExisting } from "./reach.ts";
import { defineTool } from "./tool.ts";

export const readProjectFile = defineTool({
  name: "read_file",
  description:
    "Reads a text file, or the text of a .docx, .pptx, .xlsx, .xls or .pdf, long ones in pieces. In a cell, ↵ begins a new line. A PNG, JPEG, GIF or WebP picture is shown to you, and so is a PDF that has no text, such as a scan, or any page of a PDF that you ask for.",
  input: z.object({
    path: pathInput,
    offset: z.int().min(0).optional().describe("The character at which to begin"),
    page: z.int().min(1).optional().describe("Shows this page of a PDF as a picture, with the scanned ones after it"),
  }),
  async run({ path, offset = 0, page }, context) {
    const { backend, thread, signal, maxBytes } = context;
    const real = await reachExisting(context, path, "read-outside");
    const status = await fileStatus(context, real, path);
    if (isPictureName(real)) {
      const shown = await shownPicture(backend, thread, real);
      return { output: `The picture ${path}`, images: [await readPicture(shown)] };
    }
    if (status.size > UPLOAD_MAX_BYTES) throw new Error(`${path} is larger than ${UPLOAD_MAX_BYTES / MIB} MiB`);
    const isPdf = extensionOf(real) === "pdf";
    if (isPdf && page !== undefined) return showPages(path, real, page, signal);
    const { text, rest, sha256 } = await fileText(real, status, offset, signal);
    if (text === undefined) {
      if (isPdf) return showPages(path, real, 1, signal);
      throw new Error(`${path} is no text, no document that can be read, and no PNG, JPEG, GIF or WebP picture`);
    }
    if (!isKnown(backend, thread, real, { sha256 })) context.unread.add(real);
    recordPieceRead(backend, thread, real, { content: { sha256 }, text, isWhole: !rest, offset, maxBytes });
    return pieceOf(text, offset, maxBytes, rest?.nextPage);
  },
});

async function showPages(path: string, real: string, first: number, signal: AbortSignal): Promise<ToolResult> {
  const bytes = await readFile(real, { signal });
  const { images, numbers, pageCount } = await readInThread("shownPages", [bytes, first], signal);
  const last = numbers.at(-1);
  if (!last) throw new Error(`${path} has only ${pageCount} pages`);
  const more = last < pageCount ? ` It has ${pageCount} pages; go on with page ${last + 1}.` : "";
  return { output: `Pictures of page ${numbers.join(", ")} of ${path}.${more}`, images };
}
