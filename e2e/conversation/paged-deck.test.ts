import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { deckText } from "../../pptx-runtime/deck-text/index.ts";
import { openPptx } from "../../pptx-runtime/file/index.ts";
import { fileCards, panelOf, panelTab, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";

const STYLE = `*{margin:0;box-sizing:border-box}body{width:1280px;height:720px;font-family:"Microsoft YaHei",sans-serif;color:#1f2937}
.cover{position:relative;height:720px;padding:220px 96px;background:linear-gradient(135deg,#0b3d91,#1e88e5);color:#fff}
.cover h1{font-size:56px}.cover p{font-size:24px;opacity:.8;margin-top:16px}
.cover::after{content:"";position:absolute;left:96px;top:180px;width:72px;height:6px;background:#ffc107}
.page{height:720px;padding:56px 72px;background:#f7f9fc}h2{font-size:36px;color:#0b3d91}
.cards{display:flex;gap:24px;margin-top:32px}.card{flex:1;padding:24px;background:#fff;border-radius:12px;border:1px solid #d9e1ec}
.card b{font-size:40px;color:#1e88e5}.card p{font-size:18px;line-height:1.6}ul{margin:32px 0 0 24px;font-size:20px;line-height:1.8}
.tag{padding:2px 10px;border-radius:10px;background:#ffc107}`;
const COVER = `<div class="cover"><h1>三季度<em>经营</em>回顾</h1><p>收入增长，利润承压</p></div>`;
const PAGE = `<div class="page"><h2>三个数字说明全部</h2><div class="cards">
<div class="card"><b>4,820 万</b><p>季度收入，比目标高出 220 万，主要来自华南新开的网点。</p></div>
<div class="card"><b>86%</b><p>续约率 <span class="tag">新高</span></p></div>
<div class="card"><svg width="120" height="60"><circle cx="30" cy="30" r="28" fill="#43a047"/></svg><p>利润</p></div></div>
<ul><li>先谈框架协议</li><li>再选三处铺面</li></ul></div>`;

test("slides that an agent wrote as web pages are converted to a presentation with editable text", async () => {
  const chat = await startChat(testHome());
  const page = (number: number, body: string) => ({
    name: "write_file",
    input: { path: `output/季报/pages/page-${number}.html`, content: `<!doctype html><style>${STYLE}</style>${body}` },
  });
  await chat.ask("做两页网页幻灯片", { toolCalls: [page(1, COVER), page(2, PAGE)] }, { text: "两页好了。" });
  await fileCards(chat).getByText("共 2 页").waitFor();
  await panelOf(chat.page).getByRole("button", { name: "下一页" }).click();
  await panelTab(chat.page, "page-1.html").waitFor({ state: "hidden" });
  await chat.ask("这一页太空", { text: "好，我来补充。" });
  expect(chat.model.requests.at(-1)?.userTexts.at(-1)).toContain("output/季报/pages/page-2.html");
  await chat.page.getByRole("button", { name: "季报 的更多操作" }).click();
  await chat.page.getByRole("menuitem", { name: "在新会话中继续修改" }).click();
  await chat.page.getByTestId("co-writing-file-message").getByTitle("季报.pptx").waitFor();

  const { threads } = await askBackend(chat.page, "listThreads", {});
  const { projectPath = "", coWriting } = threads.find(({ origin }) => origin) ?? {};
  const bytes = readFileSync(join(projectPath, coWriting?.copyPath ?? ""));
  expect(await deckText(bytes)).toMatch(/三季度经营回顾.*收入增长.*三个数字.*4,820 万.*新高.*先谈框架协议/s);
  const { deck } = await openPptx(bytes);
  expect(deck.slides.map(({ elements }) => elements.filter(({ type }) => type === "picture").length)).toEqual([1, 1]);
});
