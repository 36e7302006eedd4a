import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { threadWithFiles } from "../conversation/preview-samples.ts";
import {
  answerDialog,
  closePanelTab,
  panelTab,
  startChat,
  workbookInPanel,
  workbookWithKeys,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const sheet = (value: number) => smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>${value}</v></c></row>` }]);

test("quitting asks a single question about all unsaved workbooks, and can save them", async () => {
  const chat = await startChat(testHome());
  const names = ["一月.xlsx", "二月.xlsx"];
  const { open, pathOf } = await threadWithFiles(chat, { "一月.xlsx": sheet(1), "二月.xlsx": sheet(2) });
  for (const name of names) {
    await open(name);
    const page = await workbookWithKeys(chat, name);
    await page.getByRole("button", { name: "加粗" }).press("Enter");
    await panelTab(chat.page, name).locator("..").getByRole("img", { name: "有未保存的更改" }).waitFor();
  }
  const { program } = chat.launcher;
  program.requestQuit();
  await chat.window.getByText("有 2 个工作簿尚未保存。").waitFor();
  await workbookInPanel(chat, "二月.xlsx");
  await answerDialog(chat.window, "全部保存");
  expect(await program.exited).toBe(0);
  for (const name of names) {
    const { file } = await openWorkbookBytes(readFileSync(pathOf(name)), "a.xlsx");
    expect(file.styles).toContainEqual(expect.objectContaining({ bold: true }));
  }
});

test("closing a tab and quitting ask about text that was typed just before", async () => {
  const chat = await startChat(testHome());
  const { open, pathOf } = await threadWithFiles(chat, { "一月.xlsx": sheet(1), "二月.xlsx": sheet(2) });
  const { program } = chat.launcher;
  const { keyboard } = chat.window;
  const question = (name: string) => chat.window.getByRole("dialog").getByText(`关闭前是否保存“${name}”？`).waitFor();
  const cellsIn = async (name: string) => cellsOf(await openWorkbookBytes(readFileSync(pathOf(name)), "a.xlsx"));

  await open("一月.xlsx");
  await workbookWithKeys(chat, "一月.xlsx");
  await keyboard.type("41");
  await closePanelTab(chat.page, "一月.xlsx");
  await question("一月.xlsx");
  await answerDialog(chat.window, "保存");
  await panelTab(chat.page, "一月.xlsx").waitFor({ state: "detached" });
  expect(await cellsIn("一月.xlsx")).toEqual({ A1: 41 });

  await open("二月.xlsx");
  await workbookWithKeys(chat, "二月.xlsx");
  await keyboard.type("42");
  await keyboard.press("Enter");
  program.requestQuit();
  await question("二月.xlsx");
  await answerDialog(chat.window, "保存");
  expect(await program.exited).toBe(0);
  expect(await cellsIn("二月.xlsx")).toEqual({ A1: 42 });
});
