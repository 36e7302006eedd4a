import { expect, test } from "vitest";
import { layOutMessage } from "../text/message-layout.ts";
import { markdownWithBlocks } from "./block-text.ts";
import { withoutLocalAddresses } from "./portable-markdown.ts";

const fence = (...blocks: object[]) => `\`\`\`cc_rich\n${JSON.stringify({ v: 1, blocks })}\n\`\`\``;
const card = {
  id: "c",
  kind: "card",
  title: "合同*甲*",
  bodyMarkdown: "**续约**",
  fields: [{ label: "口令", value: "password=Xk29fj3kd9" }],
};

test("blocks are exported as Markdown in their positions, with masked secrets, and without forms", () => {
  const content = `前\n\n${fence(card)}\n\n中\n\n<a2ui-json>[{"x":1}]</a2ui-json>\n\n后`;
  const text = markdownWithBlocks(layOutMessage(content, { parseRichContent: true }));
  expect(text).toMatch(/^前\s+\*\*合同\\\*甲\\\*\*\*\s+\*\*续约\*\*\s+- 口令：\S*••••\S*\s+中\s+后$/);
});

test("addresses of this computer are removed from exported texts", () => {
  const text = [
    "见[**报告** `a`](/home/ann/报告(1).docx)、[站点](https://example.com)和 `[x](/y)`。",
    "\\(x\\) ![图_1](<output/a b.png>) [后台](http://127.0.0.1:80/f?token=1) [邮件](mailto:a@example.com)",
  ].join("\n");
  expect(withoutLocalAddresses(text)).toBe(
    [
      "见**报告** `a`、[站点](https://example.com)和 `[x](/y)`。",
      "\\(x\\) \\[图\\_1\\] 后台 [邮件](mailto:a@example.com)",
    ].join("\n"),
  );
});
