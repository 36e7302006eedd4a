/** The tools that change text files. A file is replaced in one step, so a kill leaves the old one or the new. */
import { isUtf8 } from "node:buffer";
import { randomUUID } from "node:crypto";
import { readFile, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import { z } from "zod";
import { removeQuietly, unlessMissing } from "../../machine/index.ts";
import { AsyncMutex, fileNameOf } from "../../shared/index.ts";
import {
  extensionOf,
  isKnown,
  isMade,
  liesIn,
  makeFolder,
  newFileMode,
  recordKnownContent,
  recordMadeFile,
} from "../files/index.ts";
import { authorize } from "../interactions/index.ts";
import { fileStatus, pathInput, reach } from "./reach.ts";
import { defineTool, type ToolContext } from "./tool.ts";

/** Matches the extensions of files that would be invalid with plain text. */
const NOT_TEXT = /^(docx?|pptx?|xls[xm]?|pdf|png|jpe?g|gif|webp|mp[34]|wav|zip)$/;
const BYTE_ORDER_MARK = "\uFEFF";

export const writeTextFile = defineTool({
  name: "write_file",
  description:
    "Writes a text file (Markdown, HTML, CSV, SVG, code), making its folders. Results belong in output/. The person is asked before a file that you did not make is replaced.",
  input: z.object({ path: pathInput, content: z.string() }),
  async run({ path, content }, context) {
    await writeText(context, path, content);
    return `Wrote ${path}.`;
  },
});

export async function writeText(context: ToolContext, path: string, content: string): Promise<void> {
  const { backend, thread, written, unread } = context;
  const real = await reachText(context, path);
  const exists = (await unlessMissing(stat(real))) !== undefined;
  if (exists) {
    await fileStatus(context, real, path);
    await allowChange(context, real);
    if (unread.has(real) || !isKnown(backend, thread, real, await readFile(real)))
      throw new Error(
        `The person has changed ${path} since you last saw it. Read it, keep what is theirs, and replace it in a later step.`,
      );
  }
  // Without a byte order mark, spreadsheet programs read the file in the system's old encoding.
  const needsMark = extensionOf(real) === "csv" && /\P{ASCII}/u.test(content) && !content.startsWith(BYTE_ORDER_MARK);
  const text = needsMark ? BYTE_ORDER_MARK + content : content;
  await replaceFile(real, text);
  written.add(real);
  context.reply.noteChange(real, fileNameOf(real));
  if (!exists) recordMadeFile(backend, thread, real);
  recordKnownContent(backend, thread, real, text);
}

const EditSchema = z.object({
  path: pathInput,
  old_text: z.string().min(1).describe("Exactly as it stands in the file, and long enough to stand there only once"),
  new_text: z.string(),
  replace_all: z.boolean().optional(),
});

/** Members of a team may edit one file at once. */
const editing = new AsyncMutex();

export const editTextFile = defineTool({
  name: "edit_file",
  description: "Replaces a passage of a text file, and leaves the rest as it is.",
  input: EditSchema,
  async run(edit, context) {
    const real = await reachText(context, edit.path);
    // An edit that isn't possible fails before the person is asked. It is checked again afterwards, since the file may
    // change meanwhile.
    await edited(context, real, edit);
    await allowChange(context, real);
    await editing.run(async () => changeFile(context, real, await edited(context, real, edit)));
    context.written.add(real);
    context.reply.noteChange(real, fileNameOf(real));
    return `Edited ${edit.path}.`;
  },
});

function reachText(context: ToolContext, path: string): Promise<string> {
  if (NOT_TEXT.test(extensionOf(path))) throw new Error(`A .${extensionOf(path)} file cannot be written as text`);
  return reach(context, path, "write-outside");
}

/** Asks for permission to change a file. Outside of the project, the person has already been asked. */
export async function allowChange(context: ToolContext, real: string): Promise<void> {
  const { backend, thread } = context;
  if (liesIn(thread.projectPath, real) && !isMade(backend, thread, real)) await authorize(context, "overwrite", real);
}

async function edited(
  context: ToolContext,
  real: string,
  { path, old_text, new_text, replace_all }: z.infer<typeof EditSchema>,
) {
  await fileStatus(context, real, path);
  const bytes = await readFile(real);
  if (!isUtf8(bytes)) throw new Error(`${path} is not in UTF-8; write a new file instead`);
  const text = bytes.toString();
  const inItsLineEnds = (passage: string) => (text.includes("\r\n") ? passage.replace(/\r?\n/g, "\r\n") : passage);
  const around = text.split(text.includes(old_text) ? old_text : inItsLineEnds(old_text));
  if (around.length === 1) throw new Error(`old_text does not stand in ${path}`);
  if (around.length > 2 && !replace_all) throw new Error(`old_text stands ${around.length - 1} times in ${path}`);
  return around.join(inItsLineEnds(new_text));
}

/** Changes a part of a file. Agents that knew its content know the new one, too, and no others. */
export async function changeFile({ backend, thread }: ToolContext, real: string, content: string): Promise<void> {
  const wasKnown = isKnown(backend, thread, real, await readFile(real));
  await replaceFile(real, content);
  if (wasKnown) recordKnownContent(backend, thread, real, content);
}

export async function replaceFile(real: string, content: string): Promise<void> {
  await makeFolder(dirname(real));
  const draft = join(dirname(real), `.${randomUUID()}.tmp`);
  try {
    const mode = (await unlessMissing(stat(real)))?.mode ?? (await newFileMode(real));
    await writeFile(draft, content, { flag: "wx", flush: true, mode });
    await rename(draft, real);
  } finally {
    await removeQuietly(draft);
  }
}
