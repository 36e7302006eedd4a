import { defineMessages } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";

const t = defineMessages({ mark: ["内容由 AI 生成", "Made by AI"] });

/**
 * What exported answers say of themselves; empty where the person doesn't want that. While nobody knows whether they do,
 * it throws, and nothing leaves unmarked.
 */
export async function readAiMark(): Promise<string> {
  const { waterMarkSwitch } = await callBackend("watermark");
  return waterMarkSwitch ? t.mark() : "";
}

/** As the last line of a text in Markdown. */
export function withAiMark(content: string, mark: string): string {
  return mark ? `${content}\n\n*${mark}*` : content;
}
