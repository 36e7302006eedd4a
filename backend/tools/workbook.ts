/** The tools that open and deliver a workbook, and the permissions for the tools of its editor. */
import { existsSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { z } from "zod";
import { type AgentToolDef, asObject, type JsonObject } from "../../ai-core/index.ts";
import { extensionOf, isOriginal, liesIn, makeFolder, newFileMode, recordMadeFile } from "../files/index.ts";
import { allowWebFile, fileStatus, projectPathInput, reach, reachExisting } from "./reach.ts";
import { defineTool, type Tool, type ToolContext } from "./tool.ts";
import { allowChange } from "./write-file.ts";

export const openWorkbook = defineTool({
  name: "open_xlsx",
  description:
    "Opens a workbook (.xlsx, .xlsm, .xls or .csv) in the editor beside the conversation, and gives you the tools to read and edit it. It is edited in place; an .xls or .csv is kept, and saved as an .xlsx (with macros, an .xlsm) beside it. A workbook that you had open is saved and delivered first.",
  input: z.object({
    workingPath: projectPathInput,
    createIfMissing: z.boolean().optional().describe("Makes a blank workbook at a new .xlsx path in output/"),
  }),
  run: ({ workingPath: path, createIfMissing }, context) =>
    context.workbook.opening(async () => {
      const workingPath = await reach(context, path);
      const elsewhere = await context.workbook.whereabouts(workingPath);
      if (elsewhere) return elsewhere;
      const isNew = createIfMissing && !existsSync(workingPath);
      if (isNew) {
        if (!liesIn(join(context.thread.projectPath, "output"), workingPath) || extensionOf(path) !== "xlsx")
          throw new Error("A new workbook is an .xlsx file in output/");
        // This is imported late: it loads the whole workbook engine, for which a start shouldn't wait.
        const { blankWorkbook } = await import("../../xlsx-runtime/file/index.ts");
        await makeFolder(dirname(workingPath));
        await writeFile(workingPath, await blankWorkbook(), { flag: "wx", mode: await newFileMode(workingPath) });
        recordMadeFile(context.backend, context.thread, workingPath);
      } else {
        await fileStatus(context, workingPath, path);
        if (isOriginal(context.backend, context.thread, workingPath)) await allowChange(context, workingPath);
      }
      await context.workbook.open(workingPath, isNew);
      return `${path} is open. Begin with get_workbook_context.`;
    }),
});

export const saveWorkbook = defineTool({
  name: "save_xlsx",
  description:
    "Saves the open workbook and delivers it to the person. It also happens by itself when you finish your answer.",
  input: z.object({}),
  run: (_, { workbook }) => workbook.saveAsAsked(),
});

export function workbookTool(definition: AgentToolDef): Tool {
  return {
    definition,
    run: async (input, context) =>
      context.workbook.call(definition, await withReachedPictures(context, input), context.signal),
  };
}

/** Asks for permission to read the pictures in an input, since the editor would read them from anywhere. */
async function withReachedPictures(context: ToolContext, input: JsonObject): Promise<JsonObject> {
  if (!Array.isArray(input.operations)) return input;
  const operations = input.operations.map(async (operation) => {
    const { op, path, ...fields } = asObject(operation);
    if (op !== "add_image" || typeof path !== "string" || (await allowWebFile(context, path))) return operation;
    return { op, path: await reachExisting(context, path, "read-outside"), ...fields };
  });
  return { ...input, operations: await Promise.all(operations) };
}
