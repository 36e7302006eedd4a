/** What a chip in a person's message asks for, in words for the model. */
import { type QuickAction, quickActionIn, type Send } from "../../shared/conversation/index.ts";

const WANTED: Readonly<Record<QuickAction, string>> = {
  幻灯片: "a presentation that they can go on editing: make it with open_pptx",
  智能网页:
    "a web page: one HTML file in output/ that works by itself, with its styles and scripts inside and nothing loaded from the network. Let it look designed, with a clear hierarchy and generous space, and fit a phone too. Deliver it",
  文档报告:
    "a written report: a Markdown file in output/ with a clear structure, which leads with its findings. Deliver it",
  数据表格: "a workbook with formulas that keep working: make it with open_xlsx",
};

const GUIDED =
  "They want to be guided: before you make anything, settle its audience, its length and what matters most with one ask_user_question, and show the outline.";

export function quickActionNote({ content, slides }: Pick<Send, "content" | "slides">): string {
  const action = quickActionIn(content);
  const wanted = action && `[${action}: the person wants ${WANTED[action]}.]`;
  return [wanted, slides?.guided && `[${GUIDED}]`].filter(Boolean).join("\n");
}
