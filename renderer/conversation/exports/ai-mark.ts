import { defineMessages } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";

const t = defineMessages({ mark: ["内容由 AI 生成", "Made by AI"] });

/**
 * The note in exported answers that they were written by AI. It is empty if the person has switched it off. If that
 * setting can't be read this throws, so that nothing is exported without the note by mistake.
 */
export async function readAiMark(): Promise<string> {
  const { waterMarkSwitch } = await callBackend("watermark");
  return waterMarkSwitch ? t.mark() : "";
}

/** Adds the note as the last line of a Markdown text. */
export function withAiMark(content: string, mark: string): string {
  return mark ? `${content}\n\n*${mark}*` : content;
}
