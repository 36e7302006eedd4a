import { readFile } from "node:fs/promises";
import { z } from "zod";
import { UPLOAD_MAX_BYTES } from "../../../shared/conversation/index.ts";
import { MIB } from "../../../shared/index.ts";
import { documentText } from "../../files/document-text.ts";
import { isPictureName, readPicture } from "../../models/pictures.ts";
import { fileStatus, pathInput, reach } from "./reach.ts";
import { defineTool } from "./tool.ts";

const PIECE_LENGTH = 24_000;

export const readProjectFile = defineTool({
  name: "read_file",
  description: `Reads a text file, or the text of a .docx, .pptx, .xlsx, .xls or .pdf, ${PIECE_LENGTH} characters at a time. A PNG, JPEG, GIF or WebP picture is shown to you.`,
  input: z.object({
    path: pathInput,
    offset: z.int().min(0).optional().describe("The character at which to begin"),
  }),
  async run({ path, offset = 0 }, context) {
    const real = await reach(context, path, "read-outside");
    const { size } = await fileStatus(real, path);
    if (isPictureName(real)) return { output: `The picture ${path}`, images: [await readPicture(real)] };
    if (size > UPLOAD_MAX_BYTES) throw new Error(`${path} is larger than ${UPLOAD_MAX_BYTES / MIB} MiB`);
    const text = await documentText(real, await readFile(real, { signal: context.signal }));
    if (text === undefined) throw new Error(`${path} is not a text file, nor a document that can be read`);
    return pieceOf(text, offset);
  },
});

function pieceOf(text: string, offset: number): string {
  const cut = offset + PIECE_LENGTH;
  // Providers refuse half a character.
  const end = (text.codePointAt(cut - 1) ?? 0) > 0xffff ? cut + 1 : cut;
  const piece = text.slice(offset, end);
  if (end < text.length) return `${piece}\n(${text.length} characters in all; go on with offset ${end})`;
  return piece || `(nothing here; the file has ${text.length} characters)`;
}
