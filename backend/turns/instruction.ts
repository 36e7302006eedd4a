/** A person's message as the model gets it. */
import { join } from "node:path";
import type { AgentImage, Instruction } from "../../ai-core/index.ts";
import type { Thread } from "../../shared/conversation/index.ts";
import { readPicture } from "../models/pictures.ts";
import type { WaitingMessage } from "./queue.ts";

type Said = Pick<WaitingMessage, "content" | "agentContent" | "inputs">;

export function instructionText({ content, agentContent = content, inputs = [] }: Said): string {
  const files = inputs.map(({ path, attachment }) => `${path} (${attachment.fileSize} bytes)`);
  return withFiles(agentContent, "Attached", files);
}

export function withFiles(text: string, how: "Attached" | "Delivered", files: readonly string[]): string {
  return files.length > 0 ? `${text}\n\n[${how} files]\n- ${files.join("\n- ")}`.trim() : text;
}

/** Pictures come with it. Why one doesn't, the model hears when it reads the file. */
export async function instructionOf({ projectPath }: Thread, said: Said): Promise<Instruction> {
  const pictures = (said.inputs ?? []).filter(({ attachment }) => attachment.type === "image");
  const read = pictures.map(({ path }) => readPicture(join(projectPath, path)).catch((): AgentImage[] => []));
  return { text: instructionText(said), images: (await Promise.all(read)).flat() };
}
