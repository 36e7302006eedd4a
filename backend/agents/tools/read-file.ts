import { readFile, stat } from "node:fs/promises";
import { z } from "zod";
import { MIB } from "../../../shared/index.ts";
import { projectEntry } from "./project-path.ts";
import { defineTool } from "./tool.ts";

const MAX_FILE_MIB = 32;
const PIECE_LENGTH = 24_000;

export const readProjectFile = defineTool({
  name: "read_file",
  description: `Reads a text file of the project folder, ${PIECE_LENGTH} characters at a time.`,
  input: z.object({
    path: z.string().min(1).describe("Relative to the project folder"),
    offset: z.int().min(0).optional().describe("The character at which to begin"),
  }),
  async run({ path, offset = 0 }, { projectPath, signal }) {
    const real = await projectEntry(projectPath, path);
    const entry = await stat(real);
    if (!entry.isFile()) throw new Error(`${path} is not a file`);
    if (entry.size > MAX_FILE_MIB * MIB) throw new Error(`${path} is larger than ${MAX_FILE_MIB} MiB`);
    const text = decodeText(await readFile(real, { signal }));
    if (text === undefined) throw new Error(`${path} is not a text file`);
    const cut = offset + PIECE_LENGTH;
    // Providers refuse half a character.
    const end = (text.codePointAt(cut - 1) ?? 0) > 0xffff ? cut + 1 : cut;
    const piece = text.slice(offset, end);
    if (end < text.length) return `${piece}\n(${text.length} characters in all; go on with offset ${end})`;
    return piece || `(nothing here; the file has ${text.length} characters)`;
  },
});

/** Office programs on Chinese systems write text as GB 18030 or as UTF-16 with its mark. */
function decodeText(bytes: Buffer): string | undefined {
  const marked = { fffe: "utf-16le", feff: "utf-16be" }[bytes.toString("hex", 0, 2)];
  if (!marked && bytes.includes(0)) return undefined;
  for (const encoding of marked ? [marked] : ["utf-8", "gb18030"]) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes);
    } catch {
      // Not in this encoding.
    }
  }
  return undefined;
}
