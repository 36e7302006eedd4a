/** A person's message as the model gets it. */
import { join } from "node:path";
import type { AgentImage, Instruction } from "../../ai-core/index.ts";
import type { Thread } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { realLocation, shownPicture } from "../files/index.ts";
import { readPicture } from "../models/index.ts";
import { namedSkillsNote } from "../skills/index.ts";
import type { WaitingMessage } from "./queue.ts";
import { quickActionNote } from "./quick-actions.ts";

type Said = Pick<WaitingMessage, "content" | "agentContent" | "inputs" | "slides" | "inView">;

/** `note`: what else the model should know of it. */
export function instructionText(backend: Backend, message: Said, note = ""): string {
  const { content, agentContent = content, inputs = [], inView } = message;
  const files = inputs.map(({ path, attachment }) => `${path} (${attachment.fileSize} bytes)`);
  const said = withFiles(agentContent, "Attached", files);
  // Below it, since an exchange is found again by how it begins.
  const looking = inView && `[The person is looking at ${inView}. "This page", "here" and the like mean that.]`;
  return [said, looking, note, quickActionNote(message), namedSkillsNote(backend, `${content}\n${agentContent}`)]
    .filter(Boolean)
    .join("\n\n");
}

export function withFiles(text: string, how: "Attached" | "Delivered", files: readonly string[]): string {
  return files.length > 0 ? `${text}\n\n[${how} files]\n- ${files.join("\n- ")}`.trim() : text;
}

/** Pictures come with it. Why one doesn't, the model hears when it reads the file. */
export async function instructionOf(backend: Backend, thread: Thread, said: Said, note?: string): Promise<Instruction> {
  const pictures = (said.inputs ?? []).filter(({ attachment }) => attachment.type === "image");
  const read = pictures.map(async ({ path }) => {
    const file = await realLocation(join(thread.projectPath, path));
    return readPicture(await shownPicture(backend, thread, file));
  });
  const shown = await Promise.all(read.map((one) => one.catch((): AgentImage[] => [])));
  return { text: instructionText(backend, said, note), images: shown.flat() };
}
