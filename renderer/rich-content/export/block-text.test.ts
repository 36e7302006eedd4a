import { expect, test } from "vitest";
import { layOutMessage } from "../text/message-layout.ts";
import { markdownWithBlocks } from "./block-text.ts";

const fence = (...blocks: object[]) => `\`\`\`cc_rich\n${JSON.stringify({ v: 1, blocks })}\n\`\`\``;
const card = {
  id: "c",
  kind: "card",
  title: "合同*甲*",
  bodyMarkdown: "**续约**",
  fields: [{ label: "口令", value: "password=Xk29fj3kd9" }],
};

test("blocks stand in their places as Markdown, with their secrets masked, and forms are left out", () => {
  const content = `前\n\n${fence(card)}\n\n中\n\n<a2ui-json>[{"x":1}]</a2ui-json>\n\n后`;
  const text = markdownWithBlocks(layOutMessage(content, { parseRichContent: true }));
  expect(text).toMatch(/^前\s+\*\*合同\\\*甲\\\*\*\*\s+\*\*续约\*\*\s+- 口令：\S*••••\S*\s+中\s+后$/);
});
