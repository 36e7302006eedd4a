import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { threadWithFiles } from "../conversation/preview-samples.ts";
import {
  answerDialog,
  Chat,
  closePanelTab,
  openFromWorkbook,
  panelTab,
  pickAttachments,
  pickPath,
  restart,
  startChat,
  uploadsEnded,
  workbookInPanel,
  workbookWithKeys,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const BUDGET = smallWorkbook([{ name: "预算", rows: '<row r="1"><c r="A1"><v>7</v></c><c r="B1"><v>8</v></c></row>' }]);

async function valuesIn(path: string): Promise<unknown[]> {
  const book = await openWorkbookBytes(readFileSync(path), "a.xlsx");
  const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 1 };
  return book.readRange({ sheetId: book.file.sheets[0]?.id ?? "", range }).cells.map(({ value }) => value);
}

test("unsaved changes of a workbook beside a conversation survive a reload, and closing it asks whether to save them", async () => {
  const chat = await startChat(testHome());
  const { open, panel, pathOf } = await threadWithFiles(chat, { "预算.xlsx": BUDGET, "旧的.xlsx": "No workbook" });
  await open("预算.xlsx");
  await workbookWithKeys(chat, "预算.xlsx");
  // Buttons that only enlarge the panel leave the focus in the workbook.
  await chat.page.getByRole("button", { name: "展开侧栏" }).click();
  for (const name of ["收起侧栏", "全屏预览", "退出全屏"]) {
    await chat.page.getByRole("button", { name }).click();
    await workbookWithKeys(chat, "预算.xlsx");
    await expect.poll(() => chat.page.evaluate("document.hasFocus()")).toBe(false);
  }
  await chat.window.keyboard.type("42");
  await chat.window.keyboard.press("Enter");
  await panelTab(chat.page, "预算.xlsx").locator("..").getByRole("img", { name: "有未保存的更改" }).waitFor();

  await chat.reload();
  await workbookInPanel(chat, "预算.xlsx");
  expect(await valuesIn(pathOf("预算.xlsx"))).toEqual([7, 8]);
  await closePanelTab(chat.page, "预算.xlsx");
  await answerDialog(chat.window, "取消");
  await chat.window.getByRole("dialog").waitFor({ state: "hidden" });
  const snapshot = () => chat.page.evaluate("xlsxSurface.invoke({ kind: 'snapshot' }).then(({ data }) => data)");
  const isBack = { suspended: false, surfaces: [{ lifecycle: "active-visible", dirty: true }] };
  await expect.poll(snapshot).toMatchObject(isBack);
  chat.launcher.program.requestQuit();
  await answerDialog(chat.window, "取消");
  await expect.poll(snapshot).toMatchObject(isBack);
  await closePanelTab(chat.page, "预算.xlsx");
  await answerDialog(chat.window, "保存");
  await panelTab(chat.page, "预算.xlsx").waitFor({ state: "hidden" });
  expect(await valuesIn(pathOf("预算.xlsx"))).toEqual([42, 8]);
  // A close without a question ends at once, while the person is still in the thread.
  await open("预算.xlsx");
  await workbookInPanel(chat, "预算.xlsx");
  await closePanelTab(chat.page, "预算.xlsx");
  await panelTab(chat.page, "预算.xlsx").waitFor({ state: "hidden" });
  await open("旧的.xlsx");
  await panel.getByText("“旧的.xlsx”不是工作簿").waitFor();
});

test("a workbook that is opened from another one's menu has the keyboard focus, also if a message was begun before", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const { open } = await threadWithFiles(chat, { "预算.xlsx": BUDGET });
  await open("预算.xlsx");
  const budget = await workbookWithKeys(chat, "预算.xlsx");
  await chat.write("看看");
  await openFromWorkbook(budget, chat.window, home.write("名单.xlsx", BUDGET));
  await workbookWithKeys(chat, "名单.xlsx");
});

test("a person and an agent edit an attached workbook together, which is found under its new name after a Save As", async () => {
  let chat = await startChat(testHome());
  await pickAttachments(chat, { "预算.xlsx": BUDGET });
  await uploadsEnded(chat);
  await chat.ask("看看这份", { text: "看过了" });
  await chat.questions.getByRole("button", { name: "预算.xlsx" }).click();
  const editor = await workbookWithKeys(chat, "预算.xlsx");
  const path = (await panelTab(chat.page, "预算.xlsx").getAttribute("title")) ?? "";

  await chat.window.keyboard.type("42");
  await chat.window.keyboard.press("Enter");
  // This text isn't committed yet when the agent changes the workbook.
  await chat.window.keyboard.type("43");
  const cell = { op: "set_cell", sheetId: "sheet-1", address: "B1", value: 9 };
  const write = { name: "propose_operations", input: { summary: "改 B1", operations: [cell] } };
  await chat.ask("把 B1 改成 9", { toolCalls: [write] }, { text: "改好了" });
  expect(await valuesIn(path)).toEqual([42, 9]);
  expect(chat.model.requests.at(-1)?.userTexts.at(-1)).toContain(
    'looking at 预算.xlsx, sheet "预算", with A2 selected',
  );

  await editor.getByRole("tab", { name: "审阅" }).click();
  chat.model.script({ text: "没有发现问题" });
  await editor.getByRole("button", { name: "事实核查" }).click();
  await chat.replies.getByText("没有发现问题").waitFor();
  expect(chat.model.requests.at(-1)?.userTexts.at(-1)).toContain("「预算.xlsx」");
  await editor.getByText("已请会话中的专家核查。").first().waitFor();

  await editor.getByRole("button", { name: "文件", exact: true }).click();
  await editor.getByRole("menuitem", { name: "另存为…" }).click();
  await pickPath(chat.window, path.replace("预算", "决算"));
  await expect.poll(() => panelTab(chat.page, "决算.xlsx").getAttribute("title")).toContain("决算.xlsx");
  await panelTab(chat.page, "预算.xlsx").waitFor({ state: "hidden" });
  const title = (await chat.page.getByRole("heading", { level: 1 }).textContent()) ?? "";
  chat = new Chat(await restart(chat.launcher), chat.model);
  await chat.open(title);
  await workbookInPanel(chat, "决算.xlsx");
});
