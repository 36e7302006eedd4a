import type { TurnSlides } from "../../office/slides/turn-slides.ts";
import { askUserQuestion } from "./ask-user.ts";
import { listFiles } from "./list-files.ts";
import { morePresentationTools, openPresentation, savePresentation } from "./presentation.ts";
import { readProjectFile } from "./read-file.ts";
import { annotateReport, rewriteReportSelection } from "./reports.ts";
import { sendFileToUser } from "./send-file.ts";
import type { Tool } from "./tool.ts";
import { updateTasks } from "./update-tasks.ts";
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

/** The editor's tools are many and long, so a model is shown them only while a presentation is open. */
export function toolsOnOffer(slides: TurnSlides): Tool[] {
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
  ];
}
