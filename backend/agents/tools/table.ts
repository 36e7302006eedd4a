import { askUserQuestion } from "./ask-user.ts";
import { listFiles } from "./list-files.ts";
import { morePresentationTools, openPresentation, savePresentation } from "./presentation.ts";
import { readProjectFile } from "./read-file.ts";
import { annotateReport, rewriteReportSelection } from "./reports.ts";
import { sendFileToUser } from "./send-file.ts";
import type { Tool, TurnContext } from "./tool.ts";
import { updateTasks } from "./update-tasks.ts";
import { openWorkbook, saveWorkbook, workbookTool } from "./workbook.ts";
import { editTextFile, writeTextFile } from "./write-file.ts";

const FILE_TOOLS = [
  listFiles,
  readProjectFile,
  writeTextFile,
  editTextFile,
  sendFileToUser,
  annotateReport,
  rewriteReportSelection,
];

/** The editors' tools are many and long, so a model is shown them only while a file is open there. */
export function toolsOnOffer({ slides, workbook }: Pick<TurnContext, "slides" | "workbook">): Tool[] {
  const editorTools = slides.tools.map(
    (definition): Tool => ({ definition, run: (input) => slides.call(definition, input) }),
  );
  return [
    updateTasks,
    askUserQuestion,
    ...(slides.isConfined ? [] : FILE_TOOLS),
    ...(slides.isAvailable && !slides.isConfined ? [openPresentation] : []),
    ...(editorTools.length > 0 ? [savePresentation, ...editorTools] : []),
    ...(slides.hiddenTools.length > 0 ? [morePresentationTools(slides.hiddenTools)] : []),
    ...(workbook.isAvailable && !slides.isConfined ? [openWorkbook] : []),
    ...(workbook.tools.length > 0 ? [saveWorkbook, ...workbook.tools.map(workbookTool)] : []),
  ];
}
