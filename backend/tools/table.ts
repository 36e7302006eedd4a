import { enabledSkills } from "../skills/index.ts";
import { canSearch } from "../web-search/index.ts";
import { askUserQuestion } from "./ask-user.ts";
import { listFiles } from "./list-files.ts";
import { morePresentationTools, openPresentation, presentationTool, savePresentation } from "./presentation.ts";
import { proposeOutline } from "./propose-outline.ts";
import { readProjectFile } from "./read-file.ts";
import { readSkill } from "./read-skill.ts";
import { annotateReport, rewriteReportSelection } from "./reports.ts";
import { createScheduledTask, deleteScheduledTask, listScheduledTasks, updateScheduledTask } from "./schedules.ts";
import { sendFileToUser } from "./send-file.ts";
import { createSite, listSites, releaseSiteTool } from "./sites.ts";
import type { Tool, TurnContext } from "./tool.ts";
import { updateTasks } from "./update-tasks.ts";
import { webSearch } from "./web-search.ts";
import { openWorkbook, saveWorkbook, workbookTool } from "./workbook.ts";
import { editTextFile, writeTextFile } from "./write-file.ts";

/**
 * The tools of every agent, including the members of a team, who have their skills, connectors and teammates as well.
 * Members work for a leader, who alone edits presentations and workbooks, delivers, and talks with the person.
 */
export const MEMBER_TOOLS: readonly Tool[] = [listFiles, readProjectFile, writeTextFile, editTextFile];

/** The tools of the agent that answers the person. In a team, that is the leader. */
const ANSWERING_TOOLS: readonly Tool[] = [
  sendFileToUser,
  annotateReport,
  rewriteReportSelection,
  createSite,
  listSites,
  releaseSiteTool,
  createScheduledTask,
  listScheduledTasks,
  updateScheduledTask,
  deleteScheduledTask,
];

/**
 * The tools for a model. Those of the editors are numerous and long, so they are only included while a file is open
 * there.
 */
export function toolsOnOffer({
  backend,
  slides,
  workbook,
}: Pick<TurnContext, "backend" | "slides" | "workbook">): Tool[] {
  const editorTools = slides.tools.map(presentationTool);
  return [
    updateTasks,
    askUserQuestion,
    ...(enabledSkills(backend).length > 0 ? [readSkill] : []),
    ...(slides.isConfined ? [] : [...MEMBER_TOOLS, ...ANSWERING_TOOLS]),
    ...(canSearch(backend) && !slides.isConfined ? [webSearch] : []),
    ...(slides.isAvailable && !slides.isConfined ? [proposeOutline, openPresentation] : []),
    ...(editorTools.length > 0 ? [savePresentation, ...editorTools] : []),
    ...(slides.hiddenTools.length > 0 ? [morePresentationTools(slides.hiddenTools)] : []),
    ...(workbook.isAvailable && !slides.isConfined ? [openWorkbook] : []),
    ...(workbook.tools.length > 0 ? [saveWorkbook, ...workbook.tools.map(workbookTool)] : []),
  ];
}
