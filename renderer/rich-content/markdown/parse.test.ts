import { createRequire } from "node:module";
import type { RootContent } from "hast";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import rehypeRaw from "rehype-raw";
import { unified } from "unified";
import { expect, test } from "vitest";
import { BlockView } from "./block-view.tsx";
import { CHAT_DIALECT } from "./dialect.ts";
import { hasDefinitions, type Parsed, parseMarkdown } from "./parse.ts";

const spec: { tests: { number: number; markdown: string; html: string }[] } = createRequire(import.meta.url)(
  "commonmark-spec",
);
const EXAMPLES = spec.tests.map(({ number, markdown, html }) => ({
  number,
  markdown: markdown.replaceAll("→", "\t"),
  html: html.replaceAll("→", "\t"),
}));

const markup = (nodes: readonly RootContent[]) =>
  nodes
    .map((node) =>
      renderToStaticMarkup(
        createElement(BlockView, { node, elements: { img: ({ src, alt, title }) => `(${src}|${alt}|${title})` } }),
      ),
    )
    .filter((html) => html.trim())
    .join("");
const htmlOf = ({ blocks }: Parsed) => markup(blocks.map(({ node }) => node));
const whole = (text: string) => htmlOf(parseMarkdown(text, CHAT_DIALECT));
const holdsHtml = (text: string) => JSON.stringify(CHAT_DIALECT.parse(text)).includes('"type":"html"');

test("the examples of CommonMark are rendered correctly, except that HTML is shown as text, and line ends are kept", () => {
  const expected = (value: string) =>
    markup(
      unified()
        .use(rehypeRaw)
        .runSync({ type: "root", children: [{ type: "raw", value }] }, "").children,
    );
  const unbroken = (html: string) => html.replaceAll("<br/>", "");
  const judged = EXAMPLES.filter(({ markdown }) => !holdsHtml(markdown));
  expect(judged.length).toBeGreaterThan(570);
  const differing = judged.filter(({ markdown, html }) => unbroken(whole(markdown)) !== unbroken(expected(html)));
  // Spaces after a line break are removed, in this case also within code.
  expect(differing.map(({ number }) => number)).toEqual([334]);
});

test("a text that arrives in pieces leads to the same blocks, wherever it is divided", () => {
  const texts = EXAMPLES.map(({ markdown }) => markdown).filter((text) => !hasDefinitions(text));
  const differing = texts
    .map((text, index) => `${text}\n${texts[(index * 37 + 11) % texts.length]}\n1. 甲\n\n2. 乙\n\n| a |\n|-|\n| b |\n`)
    .filter((text, index) => {
      let parsed: Parsed | undefined;
      for (let end = 1 + (index % 7); end < text.length; end += 7)
        parsed = parseMarkdown(text.slice(0, end), CHAT_DIALECT, parsed);
      return htmlOf(parseMarkdown(text, CHAT_DIALECT, parsed)) !== whole(text);
    });
  expect(differing).toEqual([]);
});

test("finished blocks are kept, unless earlier text has changed", () => {
  const first = parseMarkdown("# 标题\n\n第一段\n\n- 一\n- 二", CHAT_DIALECT);
  const next = parseMarkdown("# 标题\n\n第一段\n\n- 一\n- 二三", CHAT_DIALECT, first);
  expect(next.blocks.map((block, index) => block === first.blocks[index])).toEqual([true, true, false]);
  expect(htmlOf(parseMarkdown("别的", CHAT_DIALECT, next))).toBe("<p>别的</p>");
});

const formula = (tex: string) => `<code class="language-math math-inline">${tex}</code>`;

test.each([
  ["**注意（重要）**正文", "<p><strong>注意（重要）</strong>正文</p>"],
  ["3~5 天，7~8 天", "<p>3~5 天，7~8 天</p>"],
  ["$5 到 $10，或 $5-$10，**省 $2**", "<p>$5 到 $10，或 $5-$10，<strong>省 $2</strong></p>"],
  ["花 $5 算出 $a_1*b_2*c$。", `<p>花 $5 算出 ${formula("a_1*b_2*c")}。</p>`],
  ["$$x^2$$", '<p><code class="language-math math-display">x^2</code></p>'],
  [
    "$$a\nb$$ 所以**对**",
    '<pre><code class="language-math math-display">a\nb</code></pre><p>所以<strong>对</strong></p>',
  ],
  ["其中\\(a_1\\)是 `\\(b\\)`", `<p>其中${formula("a_1")}是 <code>\\(b\\)</code></p>`],
  ["即\n\\[\na\n=\nb\n\\]", '<p>即</p><pre><code class="language-math math-display">a\n=\nb</code></pre>'],
  ["\\[1\\]", "<p>[1]</p>"],
  ["**https://a.cn**，后文", "<p><strong>https://a.cn</strong>，后文</p>"],
  ["甲<br>乙<b onclick=x>", "<p>甲<br/>\n乙&lt;b onclick=x&gt;</p>"],
])("%j", (text, html) => {
  expect(whole(text)).toBe(html);
});

test.each([">", "> ", "1. ", "* a ", "[^1]:"])("an endless repetition of %j can be rendered", (repeated) => {
  expect(whole(`${repeated.repeat(5000)}\n\n完`)).toContain("<p>完</p>");
});

test("links to files can contain spaces, but examples in code aren't changed", () => {
  const link = "[预算](output/2026 预算 (终稿).xlsx)";
  expect(whole(`见${link}，\`${link}\``)).toBe(
    `<p>见<a href="output/2026%20%E9%A2%84%E7%AE%97%20(%E7%BB%88%E7%A8%BF).xlsx">预算</a>，<code>${link}</code></p>`,
  );
});

const nested = (open: string, close: string) => `${open.repeat(2000)}中${close.repeat(2000)}`;

test.each([
  nested("**甲 ", " 乙**"),
  nested("*a _b ", "c_ d* "),
  nested("*a ", " b*"),
  nested("~~a ", "b~~ "),
  nested("![", "](b)"),
  `[${nested("*a ", "b* ")}](https://example.com)`,
])("endlessly nested text is rendered immediately: %.12s", (text) => {
  const before = process.cpuUsage();
  expect(whole(`${text}\n\n**完**`)).toContain("<p><strong>完</strong></p>");
  // Processor time, which doesn't depend much on other programs. A parser with exponential effort would need minutes.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(10_000);
});
