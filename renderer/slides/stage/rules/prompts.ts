import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { isShape, writtenText } from "../../editor/index.ts";

const t = defineMessages({
  appPhPromptTitle: ["单击此处添加标题", "Click to add title"],
  appPhPromptSubtitle: ["单击此处添加副标题", "Click to add subtitle"],
  appPhPromptBody: ["单击此处添加文本", "Click to add text"],
});

const PROMPT_KEYS = new Map<string | undefined, keyof typeof t>([
  ["title", "appPhPromptTitle"],
  ["ctrTitle", "appPhPromptTitle"],
  ["subTitle", "appPhPromptSubtitle"],
  ["body", "appPhPromptBody"],
  ["obj", "appPhPromptBody"],
]);

function promptKey(node: RenderNode): keyof typeof t | undefined {
  return isShape(node) && !node.decoration ? PROMPT_KEYS.get(node.placeholder) : undefined;
}

/** Tells whether a placeholder is for text. Those for a date or a number are not. */
export function placeholderTakesText(node: RenderNode): boolean {
  return promptKey(node) !== undefined;
}

export function promptOf(node: RenderNode): string | undefined {
  const key = promptKey(node);
  return key && writtenText(node) === "" ? t[key]() : undefined;
}
