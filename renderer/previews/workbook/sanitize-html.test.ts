import { afterAll, beforeAll, expect, test } from "vitest";
import type { SafeDocument } from "./sanitize-html.ts";
import { type PreviewBrowser, previewBrowser } from "./testing/page.ts";

const PIXEL = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=";

/** Sanitises HTML in a browser. */
const cleaned = (markup: string): string => {
  const { sanitizePreviewHtml } = window as unknown as { sanitizePreviewHtml: (html: string) => SafeDocument };
  const { styles, body } = sanitizePreviewHtml(markup);
  return styles + body.innerHTML;
};

let browser: PreviewBrowser;
let page: Awaited<ReturnType<PreviewBrowser["open"]>>["page"];
beforeAll(async () => {
  browser = await previewBrowser();
  ({ page } = await browser.open("空.csv", Buffer.from("a")));
  await page.getByRole("grid").waitFor();
});
afterAll(() => browser.close());

test.each<[what: string, markup: string, left: string]>([
  [
    "a cell",
    '<p class="a" data-cell="B2" style="top:1px">甲 &lt;b&gt;</p>',
    '<p class="a" style="top:1px">甲 &lt;b&gt;</p>',
  ],
  ["scripts", '<p onclick="run()">a<script>run()</script></p><!-- b -->', "<p>a</p>"],
  ["unknown elements", "<marquee><span>a</span> b</marquee>", "<span>a</span> b"],
  ["scripts in unknown elements", "<form><x><script>run()</script><img src=x onerror=run()></x></form>", "<img>"],
  [
    "foreign content in a drawing",
    '<svg><foreignObject><p>a</p></foreignObject><g fill="red"></g></svg>',
    '<svg><g fill="red"></g></svg>',
  ],
  [
    "pictures from elsewhere",
    `<img src="https://a.example/x.png"><img src="${PIXEL}" alt="b">`,
    `<img><img src="${PIXEL}" alt="b">`,
  ],
  ["links", '<a href="javascript:run()">a</a>', "a"],
  [
    "what styles would fetch",
    `<style>@import "x.css";.a{background:url(https://a.example/x.png)}.b{background:url("${PIXEL}")}</style>`,
    `;.a{background:}.b{background:url("${PIXEL}")}`,
  ],
])("only harmless parts of %s are kept", async (_, markup, left) => {
  expect(await page.evaluate(cleaned, markup)).toBe(left);
});
