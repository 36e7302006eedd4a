import type { RenderNode } from "../../../../pptx-runtime/pptx-render/portable.ts";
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

export function placeholderPromptKey(node: RenderNode) {
  const key = isShape(node) && !node.decoration ? PROMPT_KEYS.get(node.placeholder) : undefined;
  return key && writtenText(node) === "" ? key : undefined;
}

export function promptOf(node: RenderNode): string | undefined {
  const key = placeholderPromptKey(node);
  return key && t[key]();
}
