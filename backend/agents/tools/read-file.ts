import { readFile } from "node:fs/promises";
import { z } from "zod";
import { UPLOAD_MAX_BYTES } from "../../../shared/conversation/index.ts";
import { MIB } from "../../../shared/index.ts";
import { documentText } from "../../files/document-text.ts";
import { PIECE_LENGTH, pieceOf } from "../../files/text-piece.ts";
import { isPictureName, readPicture } from "../../models/pictures.ts";
import { fileStatus, pathInput, reach } from "./reach.ts";
import { defineTool } from "./tool.ts";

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
