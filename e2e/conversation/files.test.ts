import { readFileSync, rmSync } from "node:fs";
import { expect, test } from "vitest";
import type { ScriptedCall } from "../../ai-core/testing/index.ts";
import { serve } from "../../packages/desktop/testing/test-server.ts";
import { unzipParts } from "../../pptx-runtime/testing/index.ts";
import { deferred } from "../../shared/index.ts";
import {
  Chat,
  closePanelTab,
  draftAttachments,
  dragAttachments,
  editorInPanel,
  fileCards,
  interceptRequests,
  noticed,
  panelOf,
  panelTab,
  pastePicture,
  pickAttachments,
  pickPath,
  restart,
  shownPath,
  startChat,
  uploadsEnded,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { deckSaying } from "../slides-host/behind-the-page.ts";

const write = (path: string, content: string): ScriptedCall => ({ name: "write_file", input: { path, content } });
const deliver = (...paths: string[]): ScriptedCall => ({ name: "send_file_to_user", input: { paths } });
const lastRequest = ({ model }: Chat) => JSON.stringify(model.requests.at(-1));
const button = ({ page }: Chat, name: string) => page.getByRole("button", { name, exact: true });

test("an agent reads a dropped file, its report opens once by itself, and open tabs are restored after a restart", async () => {
  const rules = { status: 200, success: true, data: [{ sceneName: "文件名", blacklist: [{ zhWord: "机密" }] }] };
  const screening = await serve((_, response) => response.end(JSON.stringify(rules)));
  const home = testHome();
  const chat = await startChat(home, { QUORVEL_LOGIN_STATS_URL: screening });
  const drop = await dragAttachments(chat, {
    "销售.csv": "区域,金额\n华东,4820",
    "安装.exe": "MZ",
    "机密.txt": "底价",
  });
  await drop();
  const refusals = chat.page.getByRole("alert");
  await refusals.getByText(/不能添加可执行文件：安装.exe\s*文件名含敏感词，不能上传：机密.txt/).waitFor();
  await uploadsEnded(chat);
  await chat.reload();
  await expect.poll(() => draftAttachments(chat).allTextContents()).toEqual([expect.stringContaining("销售.csv")]);

  await chat.ask(
    "写份报告",
    { toolCalls: [{ name: "read_file", input: { path: "input/销售.csv" } }] },
    {
      toolCalls: [
        write("output/报告.md", "# 华东领先\n\n见[销售](input/销售.csv)"),
        write("output/附录/明细.txt", "一行明细"),
      ],
    },
    { toolCalls: [deliver("output/报告.md", "output/附录/明细.txt")] },
    { text: "写好了。" },
  );
  expect(lastRequest(chat)).toContain("华东,4820");
  expect(await draftAttachments(chat).count()).toBe(0);
  await panelOf(chat.page).getByRole("heading", { name: "华东领先" }).first().waitFor();
  await panelOf(chat.page).getByRole("link", { name: "销售" }).click();
  expect(await shownPath(chat.page, "销售.csv")).not.toContain("output");
  await closePanelTab(chat.page, "销售.csv");
  await fileCards(chat).getByTitle("Markdown | 45B").waitFor();

  await fileCards(chat).getByTitle("Markdown | 45B").click({ button: "right" });
  await chat.page.getByRole("menuitem", { name: "打开所在文件夹" }).waitFor();
  await chat.window.keyboard.press("Escape");

  await fileCards(chat).getByRole("button", { name: "存为 Word" }).click();
  await pickPath(chat.window, home.path("报告.docx"));
  await noticed(chat.page, "已存为 Word 文档");
  expect(unzipParts(readFileSync(home.path("报告.docx"))).has("word/document.xml")).toBe(true);

  await closePanelTab(chat.page, "报告");
  await panelOf(chat.page).waitFor({ state: "hidden" });
  await chat.reload();
  await fileCards(chat).getByTitle("Markdown | 45B").waitFor();
  await chat.questions.getByRole("button", { name: "销售.csv" }).click();
  await panelTab(chat.page, "销售.csv").waitFor();
  expect(await panelTab(chat.page, "报告").count()).toBe(0);

  await button(chat, "会话文件").click();
  const files = chat.page.getByRole("dialog", { name: "会话文件" });
  await files.getByRole("button", { name: "报告", exact: true }).waitFor();
  await files.getByRole("tab", { name: "全部文件" }).click();
  await files.getByRole("textbox").fill("明细");
  await expect.poll(() => files.getByRole("listitem").allTextContents()).toEqual(["成果", "附录", "明细.txt"]);
  await files.getByRole("button", { name: "明细.txt", exact: true }).click();
  await panelOf(chat.page).getByText("一行明细").waitFor();
  rmSync((await shownPath(chat.page, "明细.txt")).replace(/附录.明细\.txt$/, "报告.md"));

  const again = new Chat(await restart(chat.launcher), chat.model);
  await again.open("写份报告");
  await panelOf(again.page).getByText("一行明细").waitFor();
  await panelTab(again.page, "销售.csv").waitFor();
  await fileCards(again).filter({ hasText: "报告" }).getByText("文件已被移动或删除").waitFor();
});

test("nothing is sent without its attachments: not while they upload, not by a retry, not when edited", async () => {
  const chat = await startChat(testHome());
  const held = deferred<void>();
  await interceptRequests(chat);
  await chat.window.route("**/api/uploads", (route) => held.promise.then(() => route.abort()), { times: 1 });
  await pickAttachments(chat, { "纪要.txt": "周五交付" });
  await draftAttachments(chat).getByRole("progressbar").waitFor();
  await chat.editor.press("Enter");
  await chat.page.getByText("附件上传完成后即可发送").waitFor();
  held.resolve();
  await button(chat, "重新上传 纪要.txt").click();
  await draftAttachments(chat).getByText("Text | 12B").waitFor();

  await pastePicture(chat, "表格里的文字");
  await expect.poll(() => chat.editor.textContent()).toBe("表格里的文字");
  await chat.editor.press("ControlOrMeta+z");
  await expect.poll(() => chat.editor.textContent()).toBe("");
  await pastePicture(chat);
  await draftAttachments(chat)
    .getByRole("img", { name: /^图片-\d{8}-\d{9}\.png$/ })
    .waitFor();
  expect(await draftAttachments(chat).count()).toBe(2);
  await uploadsEnded(chat);

  const refusal = { status: 401, error: "Incorrect API key provided" };
  chat.model.script(refusal);
  await button(chat, "发送").click();
  await button(chat, "重试").waitFor();
  chat.model.script({ text: "都看到了。" });
  await button(chat, "重试").click();
  await chat.list.getByText("都看到了。").waitFor();
  await chat.idle();
  expect(await chat.questions.count()).toBe(1);
  const retried = chat.questions.first();
  await retried.getByRole("button", { name: "纪要.txt" }).waitFor();
  expect(lastRequest(chat)).toContain("data:image/png;base64,");
  await retried.getByRole("button", { name: "预览图片 2" }).click();
  await panelTab(chat.page, "图片 2").waitFor();

  await retried.getByRole("button", { name: "编辑" }).click();
  await button(chat, "移除 纪要.txt").click();
  await expect.poll(() => draftAttachments(chat).count()).toBe(1);
  await chat.page.getByText("将替换原来的问题和回答").waitFor();
  chat.model.script({ text: "只看图片。" });
  await chat.write("只看图片");
  await chat.editor.press("Enter");
  await chat.list.getByText("只看图片。").waitFor();
  await chat.idle();
  expect([await chat.questions.count(), await chat.answers()]).toEqual([1, ["只看图片。"]]);
  expect(lastRequest(chat)).not.toContain("都看到了");
});

test("web pages of slides are shown as one deck, and an attached presentation can be continued in a new thread", async () => {
  const chat = await startChat(testHome());
  const page = (number: number) => write(`output/季报/pages/page-${number}.html`, `<h1>${number}</h1>`);
  await chat.ask("做两页", { toolCalls: [page(1), page(2)] }, { text: "两页好了。" });
  await panelTab(chat.page, "page-1.html").waitFor();
  await fileCards(chat).filter({ hasText: "季报" }).getByRole("button", { name: "第 2 页" }).click();
  await panelTab(chat.page, "page-1.html").waitFor({ state: "hidden" });
  await fileCards(chat).getByText("共 2 页").waitFor();
  const slide = panelOf(chat.page).locator('iframe[title="page-2.html"]');
  const isWhole = (frame: Element) => frame.clientWidth === 1280 && frame.getBoundingClientRect().right < innerWidth;
  await expect.poll(() => slide.evaluate(isWhole)).toBe(true);
  await button(chat, "全屏预览").click();
  await button(chat, "退出全屏").press("Escape");
  await button(chat, "全屏预览").waitFor();

  await pickAttachments(chat, { "方案.pptx": deckSaying("Draft") });
  await uploadsEnded(chat);
  await chat.ask("看看这份", { text: "看过了。" });
  await chat.questions.getByRole("button", { name: "方案.pptx" }).click();
  expect((await editorInPanel(chat.launcher, "方案")).path).toMatch(/input.方案\.pptx$/);

  await chat.ask("发给我", { toolCalls: [deliver("input/方案.pptx")] }, { text: "给你。" });
  const first = chat.threadId;
  await button(chat, "方案.pptx 的更多操作").click();
  await chat.page.getByRole("menuitem", { name: "在新会话中继续修改" }).click();
  await chat.page.getByTestId("co-writing-file-message").getByTitle("方案.pptx").waitFor();
  await chat.page.getByTestId("co-writing-init-hint").waitFor();
  await expect.poll(() => chat.threadId).not.toBe(first);
});
