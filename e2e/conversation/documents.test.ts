import { existsSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { textBox } from "../../pptx-runtime/mcp/testing/decks.ts";
import { fileNameOf } from "../../shared/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import {
  answerDialog,
  compose,
  editorInPanel,
  fileCards,
  fillOpenModelForm,
  gridHasKeys,
  openSettings,
  panelTab,
  pickAttachments,
  pickPath,
  pointAt,
  shownWorkbook,
  sidebarOf,
  startChat,
  startChatWithoutModel,
  uploadsEnded,
  workbookWithKeys,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { deckSaying, homeWithoutAutosave, setText, shown, textInFile } from "../slides-host/behind-the-page.ts";
import { askBackend } from "./behind-the-page.ts";
import { threadWithFiles } from "./preview-samples.ts";

/** The values of A1 and A2 in the file. */
async function firstCells(path: string): Promise<unknown[]> {
  const book = await openWorkbookBytes(readFileSync(path), "a.xlsx");
  const range = { startRow: 0, startColumn: 0, endRow: 1, endColumn: 0 };
  return book.readRange({ sheetId: book.file.sheets[0]?.id ?? "", range }).cells.map(({ value }) => value);
}

const MIDDLE = [480, 270] as const;

test("a newcomer makes a sheet and a slide without a model, and what they write waits until there is one", async () => {
  const home = homeWithoutAutosave();
  const chat = await startChatWithoutModel(home);
  const { page, window, launcher } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const [sheet, deck] = [home.path("报销.xlsx"), home.path("分享.pptx")];

  await button("新建工作簿").click();
  await panelTab(page, "未命名工作簿").waitFor();
  await gridHasKeys(await shownWorkbook(chat));
  await (await openSettings(page)).press("Escape");
  await gridHasKeys(await shownWorkbook(chat));
  await window.keyboard.type("128");
  await window.keyboard.press("Enter");
  await window.keyboard.press("ControlOrMeta+s");
  await pickPath(window, sheet);
  await panelTab(page, "报销.xlsx").waitFor();
  await gridHasKeys(await shownWorkbook(chat));
  // Clicks between the sidebar's buttons and on the open tab leave the focus in the workbook.
  const { width, height } = (await sidebarOf(page).boundingBox()) ?? { width: 0, height: 0 };
  await sidebarOf(page).click({ position: { x: width / 2, y: height * 0.7 } });
  await panelTab(page, "报销.xlsx").click();
  await window.keyboard.type("64");
  await window.keyboard.press("Enter");
  await window.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => firstCells(sheet)).toEqual([128, 64]);

  await panelTab(page, "文档").click();
  await button("新建演示文稿").click();
  const editor = await editorInPanel(launcher, "未命名演示文稿");
  await setText(editor, "先讲结论");
  await editor.press("ControlOrMeta+s");
  await pickPath(window, deck);
  await expect.poll(() => existsSync(deck) && textInFile(deck)).toContain("先讲结论");

  // With many open documents, this tab is scrolled out of view.
  await sidebarOf(page).getByRole("link", { name: "文档", exact: true }).click();
  const recent = page.getByRole("region", { name: "最近使用" });
  await expect
    .poll(() => recent.getByRole("button").evaluateAll((all) => all.map((one) => one.getAttribute("title")).sort()))
    .toEqual(["分享.pptx", "报销.xlsx"]);
  await recent.getByRole("button", { name: "报销" }).getByText("128").waitFor();

  await sidebarOf(page).getByRole("link", { name: "新建会话" }).click();
  await chat.write("写一份周报");
  await window.keyboard.press("Enter");
  chat.model.script({ text: "好" }, { text: "这周做了什么？" });
  const form = await fillOpenModelForm(page, chat.model.url);
  expect(await chat.editor.textContent()).toBe("写一份周报");
  await form.getByRole("button", { name: "测试并添加" }).click();
  await button("我已同意").click();
  await chat.replies.getByText("这周做了什么？").waitFor();

  // Files that no editor can open are attached to a new conversation, unless agents can't read them either.
  await sidebarOf(page).getByRole("link", { name: "文档", exact: true }).click();
  await button("打开文件…").click();
  await pickPath(window, home.write("旧课件.ppt", "旧"));
  await window.getByText("另存为 .pptx").waitFor();
  await answerDialog(window, "确定");
  await button("打开文件…").click();
  await pickPath(window, home.write("会议纪要.docx", "纪要"));
  await answerDialog(window, "放进对话");
  await page.getByText("会议纪要.docx").waitFor();
  expect(await page.getByRole("alert").count()).toBe(0);
});

test("the editor's own assistant asks for a first model as a conversation does, and Ctrl+W closes the tab", async () => {
  const chat = await startChatWithoutModel(homeWithoutAutosave());
  const { page, window, model } = chat;
  await page.getByRole("button", { name: "新建演示文稿", exact: true }).click();
  const editor = await editorInPanel(chat.launcher, "未命名演示文稿");
  await editor.click(MIDDLE);
  await editor.press("Escape", "ControlOrMeta+a");
  // People begin to type before the panel is there. Their text belongs into its field, and not into the selected
  // element.
  const request = editor.page.getByLabel("对 AI 的要求");
  await editor.button("AI 助手").click();
  await compose(window, ["xie", "写个"], "写个", () => request.waitFor());
  await expect.poll(() => request.inputValue()).toBe("写个");
  await editor.type("标题");
  await editor.press("Enter");
  const question = page.getByRole("dialog", { name: "添加模型" });
  await question.press("Escape");
  await question.waitFor({ state: "detached" });
  await editor.hasKeys();
  await editor.type("吧");
  expect(await request.inputValue()).toBe("写个标题吧");
  expect(await shown(editor)).not.toMatch(/写|标题吧/);
  await editor.press("Enter");
  model.script({ text: "好" }, { text: "标题写好了。" });
  const form = await fillOpenModelForm(page, model.url);
  await form.getByRole("button", { name: "测试并添加" }).click();
  await page.getByRole("button", { name: "我已同意" }).click();
  await editor.page.getByRole("log").getByText("标题写好了。").waitFor();

  await editor.click(MIDDLE);
  await window.keyboard.press("ControlOrMeta+w");
  await panelTab(page, "未命名演示文稿").waitFor({ state: "detached" });

  // On the home screen this link keeps the focus in the composer as well.
  const begin = () => sidebarOf(page).getByRole("link", { name: "新建会话" }).click();
  await begin();
  await chat.write("one");
  await begin();
  await window.keyboard.type("two");
  await expect.poll(() => chat.editor.textContent()).toBe("onetwo");
});

test("a workbook that was closed to free memory keeps its tab, which opens it again", async () => {
  const home = homeWithoutAutosave();
  const chat = await startChatWithoutModel(home, { QUORVEL_XLSX_MAX_RESIDENT_SURFACES: "1" });
  const { page, window } = chat;
  const open = async (name: string, value: number) => {
    const path = home.write(name, smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>${value}</v></c></row>` }]));
    await page.getByRole("button", { name: "打开文件…", exact: true }).click();
    await pickPath(window, path);
    await workbookWithKeys(chat, name);
    await panelTab(page, "文档").click();
  };
  await open("一月.xlsx", 1);
  await open("二月.xlsx", 2);
  await panelTab(page, "一月.xlsx").click();
  await workbookWithKeys(chat, "一月.xlsx");
  expect(await panelTab(page, "一月.xlsx").count()).toBe(1);
  await panelTab(page, "二月.xlsx").waitFor();
});

test("after a crash of the page the same document is in front, and a workbook whose editor died keeps its tab", async () => {
  const home = homeWithoutAutosave();
  const book = home.write("预算.xlsx", smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c></row>' }]));
  const chat = await startChatWithoutModel(home);
  for (const path of [home.write("汇报.pptx", deckSaying("Original")), book]) {
    await chat.page.getByRole("button", { name: "打开文件…", exact: true }).click();
    await pickPath(chat.window, path);
    await panelTab(chat.page, fileNameOf(path)).waitFor();
    await panelTab(chat.page, "文档").click();
  }
  await panelTab(chat.page, "汇报.pptx").click();
  await editorInPanel(chat.launcher, "汇报.pptx");
  await chat.launcher.crashPage();

  const again = await chat.launcher.rejoin();
  await panelTab(again.page, "预算.xlsx").waitFor();
  await editorInPanel(again, "汇报.pptx");

  await panelTab(again.page, "预算.xlsx").click();
  const editor = await shownWorkbook(again);
  const session = await again.window.context().newCDPSession(editor);
  const crashed = new Promise((resolve) => again.window.once("crash", resolve));
  session.send("Page.crash").catch(() => {});
  await crashed;
  const last = await again.rejoin();
  const openAgain = last.page.getByRole("button", { name: "重新打开" });
  await pointAt(openAgain);
  await openAgain.click();
  await workbookWithKeys(last, "预算.xlsx");
});

test("Ctrl+S saves the document beside the message that is being written", async () => {
  const chat = await startChat(homeWithoutAutosave());
  const files = { "汇报.pptx": deckSaying("Original"), "预算.xlsx": smallWorkbook([{ rows: "" }]) };
  const { open, pathOf } = await threadWithFiles(chat, files);
  const saveFromMessage = async () => {
    await chat.editor.click();
    await chat.window.keyboard.type("看看");
    await chat.window.keyboard.press("ControlOrMeta+s");
  };
  await open("汇报.pptx");
  await setText(await editorInPanel(chat.launcher, "汇报.pptx"), "Edited");
  await saveFromMessage();
  await expect.poll(() => textInFile(pathOf("汇报.pptx"))).toBe("Edited");

  await open("预算.xlsx");
  await workbookWithKeys(chat, "预算.xlsx");
  for (const key of ["4", "Enter", "2", "Enter"]) await chat.window.keyboard.press(key);
  await saveFromMessage();
  await expect.poll(() => firstCells(pathOf("预算.xlsx"))).toEqual([4, 2]);
  expect(await chat.editor.textContent()).toBe("看看看看");
});

test("a document with unsaved changes outlives the conversation that it stood beside", async () => {
  const chat = await startChat(homeWithoutAutosave());
  const { open } = await threadWithFiles(chat, { "output/汇报.pptx": deckSaying("Original") });
  await open("output/汇报.pptx");
  await setText(await editorInPanel(chat.launcher, "汇报.pptx"), "Unsaved");
  const params = { id: chat.threadId };
  await askBackend(chat.page, "deleteThread", { params });
  await askBackend(chat.page, "purgeThread", { params });
  const kept = await editorInPanel(chat.launcher, "汇报.pptx");
  await panelTab(chat.page, "文档").waitFor();
  expect(await shown(kept)).toContain("Unsaved");

  const answered = chat.window.waitForResponse((response) => response.url().endsWith("/api/pptx/saved"));
  await kept.press("ControlOrMeta+s");
  expect((await answered).status()).toBe(404);
  await chat.goHome();
  expect(await chat.page.getByRole("button", { name: "重试确认" }).count()).toBe(0);
});

test("what an agent has made of a deck is among the recent documents once its conversation was deleted for good", async () => {
  const chat = await startChat(testHome());
  const { page } = chat;
  await pickAttachments(chat, { "年报.pptx": deckSaying("Original") });
  await uploadsEnded(chat);
  const open = { name: "open_pptx", input: { workingPath: "input/年报.pptx" } };
  const add = { name: "append_slide", input: { ops: [textBox("市场")], unit: "px" } };
  await chat.ask("加一页", { toolCalls: [open] }, { toolCalls: [add] }, { text: "加好了。" });
  await fileCards(chat).getByText("年报_").waitFor();
  const params = { id: chat.threadId };
  await askBackend(page, "deleteThread", { params });
  await askBackend(page, "purgeThread", { params });
  await sidebarOf(page).getByRole("link", { name: "文档", exact: true }).click();
  const recent = page.getByRole("region", { name: "最近使用" });
  await recent.getByRole("button", { name: /年报_.*会话已删除/ }).click();
  const editor = await editorInPanel(chat.launcher, "年报_");
  await editor.page.getByText("共 2 张").waitFor();
});

test("beside a thread the editor's assistant is that of the thread, and is told what is selected", async () => {
  const chat = await startChat(homeWithoutAutosave());
  const { open } = await threadWithFiles(chat, { "汇报.pptx": deckSaying("Original") });
  await open("汇报.pptx");
  const editor = await editorInPanel(chat.launcher, "汇报.pptx");
  await editor.click(MIDDLE);
  await editor.press("ControlOrMeta+a");
  await editor.button("AI 助手").click();
  await chat.window.keyboard.type("shorter");
  await chat.page.getByText("第 1 页，已选 1 个对象").waitFor();
  await expect.poll(() => chat.editor.textContent()).toBe("shorter");
  expect(await shown(editor)).toContain("Original");
  chat.model.script({ text: "改短了。" });
  await chat.window.keyboard.press("Enter");
  await chat.replies.getByText("改短了。").waitFor();
  expect(chat.model.requests.at(-1)?.userTexts.at(-1)).toMatch(/选中元素映射：.*"toolId".*\n用户指令：shorter/);
  expect(await chat.questions.last().textContent()).toContain("shorter");
  expect(await chat.page.getByText("已选 1 个对象").count()).toBe(0);
});
