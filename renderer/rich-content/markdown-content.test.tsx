import { text as readAll } from "node:stream/consumers";
import { prerenderToNodeStream } from "react-dom/static";
import { expect, test } from "vitest";
import {
  InlineText,
  MarkdownContent,
  type MarkdownContentProps,
  type RichContentHost,
  RichContentProvider,
} from "./index.ts";

const HOST: RichContentHost = {
  vocabulary: {
    mentions: new Map([["@office", "@办公助理"]]),
    skills: new Map([["ppt", "演示文稿"]]),
    quickActions: [{ label: "智能网页", icon: "globe" }],
  },
  fileUrl: (path) => `/file?${path}`,
};

async function draw(element: React.ReactNode, host = HOST): Promise<string> {
  const { prelude } = await prerenderToNodeStream(<RichContentProvider value={host}>{element}</RichContentProvider>, {
    progressiveChunkSize: Number.POSITIVE_INFINITY,
  });
  return (await readAll(prelude)).replace(/<!--.*?-->/g, "");
}
const html = (content: string, props?: Partial<MarkdownContentProps>) =>
  draw(<MarkdownContent content={content} parseRichContent {...props} />);
const wordsOf = (markup: string) => markup.replace(/<[^>]*>/g, "");
const addressesIn = (markup: string) =>
  [...markup.matchAll(/<(?:a|img) [^>]*?(?:href|src)="([^"]*)"/g)].map((match) => match[1]);
const fence = (...blocks: object[]) => `\`\`\`cc_rich\n${JSON.stringify({ v: 1, blocks })}\n\`\`\``;

test.each<[string, Partial<MarkdownContentProps>, string[]]>([
  ["见https://a.cn/x_(1)?q=2，以及 www.b.cn。", {}, ["https://a.cn/x_(1)?q=2", "https://www.b.cn"]],
  ["https://a.cn", { disableLinkify: true }, []],
  ["[**https://a.cn**](https://b.cn)", {}, ["https://b.cn"]],
  ["[a](javascript:alert(1)) [b](data:text/html,x) [c](//evil.cn/a) ![d](javascript:x) ![e](//evil.cn/a.png)", {}, []],
  ["![图](图/a.png) 见 src/a.ts:12-20", { basePath: "/p" }, ["/file?/p/图/a.png", "vscode://file/p/src/a.ts:12"]],
  ["存于 `output/表.xlsx`，不是 `cat src/a.ts`", { basePath: "/p" }, ["vscode://file/p/output/表.xlsx"]],
  ["src/a.ts 和 A/B 测试，3/4.5", {}, []],
  [
    "[a](%E8%A1%A8%231.md) [b](<表#1 9%.md>) [c](表.md#结论)",
    { basePath: "/p" },
    ["vscode://file/p/表#1.md", "vscode://file/p/表#1 9%.md", "vscode://file/p/表.md"],
  ],
])("%j becomes a safe address with the intended target", async (content, props, addresses) => {
  expect(addressesIn(await html(content, props))).toEqual(addresses);
});

test("raw HTML is only rendered if it is allowed, and without scripts", async () => {
  const content =
    '<details open onclick="x()"><summary>甲</summary>\n\n<file_name> <script>x()</script><iframe src="/"></iframe>\n\n</details>';
  expect(await html(content)).not.toMatch(/<(details|script|iframe)/);
  const drawn = await html(content, { allowRawHtml: true });
  expect(drawn).toContain('<details open=""><summary>甲</summary>');
  expect(drawn).toContain("&lt;file_name&gt;");
  expect(drawn).not.toMatch(/x\(\)|iframe/);
});

test("mentions, chips and search matches", async () => {
  const content = "@Office 请 使用 PPT 技能 或 使用 别的 技能 智能网页 做智能网页 a@office";
  expect(wordsOf(await html(content))).toBe(content.replace("@Office", "@办公助理"));
  const chips = await html(content, { enableSkillAndQuickActionTokens: true });
  expect(wordsOf(chips)).toBe(content.replace("使用 PPT 技能", "演示文稿"));
  expect(chips.match(/data-quick-action-token/g)).toHaveLength(1);
  expect(wordsOf(await draw(<InlineText text="[[skill:ppt]] @office *原样*" />))).toBe("演示文稿 @办公助理 *原样*");
  expect((await html("xABy a.b ab", { searchHighlightQuery: " ab " })).match(/(?<=<mark[^>]*>)\w+/g)).toEqual([
    "AB",
    "ab",
  ]);
});

const SURFACE = JSON.stringify([
  {
    surfaceUpdate: {
      surfaceId: "s",
      components: [{ id: "root", component: { Text: { text: { literalString: "表单 `a` }" } } } }],
    },
  },
  { beginRendering: { surfaceId: "s", root: "root" } },
]);
const MESSAGE = [
  "开头 token=abcdefgh12345678abcdefgh12345678",
  fence({ id: "a", kind: "card", title: "卡片" }, { id: "b", kind: "hologram" }, { id: "c", kind: "diff" }),
  "中间",
  `<a2ui-json>${SURFACE}</a2ui-json>`,
  '```echarts\n{"series":[]}\n```',
  fence({ id: "a", kind: "card", title: "重复" }),
  "结尾 `<a2ui-json>{`",
].join("\n\n");

test("blocks and surfaces are shown in their positions, also after a masked secret", async () => {
  expect(wordsOf(await html(MESSAGE))).toBe(
    "开头 token=ab••••5678卡片未知富块类型: hologram中间表单 a }结尾 &lt;a2ui-json&gt;{",
  );
  expect(wordsOf(await html('<a2ui-json>{"text": "请选择" oops}</a2ui-json>'))).toBe("请选择");
  const withoutForms = await draw(<MarkdownContent content={MESSAGE} parseRichContent />, {
    ...HOST,
    hidesForms: true,
  });
  expect(withoutForms).toContain("生成式UI");
  expect(withoutForms).not.toContain("表单 a }");
});

test("a text that ends within a fence shows its complete parts, but no payload", async () => {
  const open = `前文\n\n${fence({ id: "a", kind: "card", title: "卡片" }).slice(0, -"\n```".length)}`;
  expect(wordsOf(await html(open))).toBe("前文卡片");
  expect(wordsOf(await html(open.slice(0, -9)))).toBe("前文");
  expect(wordsOf(await html(`${open}\n\n后文`))).toContain("后文");
});

test("an unfinished table never shows its vertical bars", async () => {
  const text = "前文\n\n| 项目 | 金额 |\n| :--- | ---: |\n| 房租 | 30 |\n| 水电 | 5 |\n\n后文";
  for (let end = 0; end <= text.length; end++) {
    expect(wordsOf(await html(text.slice(0, end), { isStreaming: true })), text.slice(0, end)).not.toMatch(/[|:-]/);
  }
  expect(wordsOf(await html("| 不是表格\n后文", { isStreaming: true }))).toContain("| 不是表格");
});

test("an unfinished payload is never shown while a text arrives", async () => {
  for (let end = 0; end < MESSAGE.indexOf("结尾"); end++) {
    const shown = wordsOf(await html(MESSAGE.slice(0, end), { isStreaming: true }));
    expect(shown, MESSAGE.slice(0, end)).not.toMatch(/cc_|&lt;|&quot;|[{[]/);
  }
});
