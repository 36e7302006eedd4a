/** Builds the text of a person's message for the model. */
import { join } from "node:path";
import type { AgentImage, Instruction } from "../../ai-core/index.ts";
import {
  detectSiteBuilderIntent,
  detectSiteQuickAction,
  type QuickAction,
  quickActionIn,
  type Send,
  type Thread,
} from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { realLocation, shownPicture } from "../files/index.ts";
import { readPicture } from "../models/index.ts";
import { namedSkillsNote } from "../skills/index.ts";
import type { WaitingMessage } from "./queue.ts";

const WANTED: Readonly<Record<QuickAction, string>> = {
  幻灯片: "a presentation that they can go on editing: make it with open_pptx",
  智能网页: "a web page that they keep: begin with create_site, and work by the skill workbench-builder if you have it",
  文档报告:
    "a written report: a Markdown file in output/ with a clear structure, which leads with its findings. Deliver it",
  数据表格: "a workbook with formulas that keep working: make it with open_xlsx",
  创意海报:
    "a poster: a presentation of one page, which they can go on editing. Make it with open_pptx in the style blank, by references/posters.md of the skill pptx-craft if you have it. Before anything else, give the page the shape that they name (3:4 unless they do) with apply_ops and the op setSlideSize alone, always 960 px wide. Few words, large and easy to read from afar. You can't take photographs: use theirs, or say that one is needed",
  音乐生成:
    "a piece of music: make it with a tool or a skill for that, and deliver its file. If you have none, say so and offer the lyrics alone",
};

const GUIDED =
  "They want to be guided: before you make anything, settle its audience, its length and what matters most with one ask_user_question, and then call propose_outline, however short it will be.";

const UNSAID = "They have not said what it is to be. Ask, unless the attached files or the conversation tell.";

type Said = Pick<WaitingMessage, "content" | "agentContent" | "inputs" | "slides" | "inView">;

/** The message's text. `note` is added information for the model. */
export function instructionText(backend: Backend, message: Said, note = ""): string {
  const { content, agentContent = content, inputs = [], inView } = message;
  const files = inputs.map(({ path, attachment }) => `${path} (${attachment.fileSize} bytes)`);
  const said = withFiles(agentContent, "Attached", files);
  // This follows the person's words, since an exchange is found by how it begins.
  const looking =
    inView && `[The person is looking at ${inView}. "This file", "this page", "here" and the like mean that.]`;
  return [said, looking, note, quickActionNote(message), namedSkillsNote(backend, `${content}\n${agentContent}`)]
    .filter(Boolean)
    .join("\n\n");
}

export function withFiles(text: string, how: "Attached" | "Delivered", files: readonly string[]): string {
  return files.length > 0 ? `${text}\n\n[${how} files]\n- ${files.join("\n- ")}`.trim() : text;
}

/** The message with its pictures. If one can't be sent, the model reads the reason when it opens the file. */
export async function instructionOf(backend: Backend, thread: Thread, said: Said, note?: string): Promise<Instruction> {
  const pictures = (said.inputs ?? []).filter(({ attachment }) => attachment.type === "image");
  const read = pictures.map(async ({ path }) => {
    const file = await realLocation(join(thread.projectPath, path));
    return readPicture(await shownPicture(backend, thread, file));
  });
  const shown = await Promise.all(read.map((one) => one.catch((): AgentImage[] => [])));
  return { text: instructionText(backend, said, note), images: shown.flat() };
}

/** Describes the request of a chip in a person's message for the model. */
function quickActionNote({ content, slides }: Pick<Send, "content" | "slides">): string {
  const site = detectSiteQuickAction(content) ?? detectSiteBuilderIntent(content);
  const action = site ? "智能网页" : quickActionIn(content);
  const wanted = action && `[${action}: the person wants ${WANTED[action]}.]`;
  return [wanted, site?.prompt === "" && `[${UNSAID}]`, slides?.guided && `[${GUIDED}]`].filter(Boolean).join("\n");
}
