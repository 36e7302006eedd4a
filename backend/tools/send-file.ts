import { z } from "zod";
import { ended } from "../../shared/index.ts";
import { extensionOf } from "../files/index.ts";
import { fileStatus, projectPathInput, reach } from "./reach.ts";
import { isAnnotated, isReport, recordRevision } from "./reports.ts";
import { defineTool } from "./tool.ts";

export const sendFileToUser = defineTool({
  name: "send_file_to_user",
  description:
    "Hands finished files of the project folder to the person, as cards under your answer. An annotated report opens by itself, or else the first. Call it again after you have changed one.",
  input: z.object({ paths: z.array(projectPathInput).min(1).max(20) }),
  async run({ paths }, context) {
    const files = new Set<string>();
    for (const path of paths) files.add(await reach(context, path));
    // Edits in an editor aren't in the file yet, and are delivered by saving.
    if ([...files].some((path) => extensionOf(path) === "pptx")) {
      for (const path of await context.slides.deliverEdits()) files.delete(path);
    }
    for (const path of await context.workbook.deliverEdits()) files.delete(path);
    for (const path of files) await fileStatus(context, path, path);
    // Without this record, the report can still be read, so errors are ignored.
    for (const path of [...files].filter(isReport)) await ended(recordRevision(context, path));
    const reportFirst = [...files].sort((one, other) => Number(isAnnotated(other)) - Number(isAnnotated(one)));
    context.written.clear();
    if (files.size > 0) context.reply.add({ type: "send_file_ready", paths: reportFirst });
    return "Delivered.";
  },
});
