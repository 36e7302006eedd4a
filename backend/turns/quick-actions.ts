/** What a chip in a person's message asks for, in words for the model. */
import {
  detectSiteBuilderIntent,
  detectSiteQuickAction,
  type QuickAction,
  quickActionIn,
  type Send,
} from "../../shared/conversation/index.ts";

const WANTED: Readonly<Record<QuickAction, string>> = {
  幻灯片: "a presentation that they can go on editing: make it with open_pptx",
  智能网页: "a web page that they keep: begin with create_site, and work by the skill workbench-builder if you have it",
  文档报告:
    "a written report: a Markdown file in output/ with a clear structure, which leads with its findings. Deliver it",
  数据表格: "a workbook with formulas that keep working: make it with open_xlsx",
};

const GUIDED =
  "They want to be guided: before you make anything, settle its audience, its length and what matters most with one ask_user_question, and then call propose_outline, however short it will be.";

const UNSAID = "They have not said what it is to be. Ask, unless the attached files or the conversation tell.";

export function quickActionNote({ content, slides }: Pick<Send, "content" | "slides">): string {
  const site = detectSiteQuickAction(content) ?? detectSiteBuilderIntent(content);
  const action = site ? "智能网页" : quickActionIn(content);
  const wanted = action && `[${action}: the person wants ${WANTED[action]}.]`;
  return [wanted, site?.prompt === "" && `[${UNSAID}]`, slides?.guided && `[${GUIDED}]`].filter(Boolean).join("\n");
}
