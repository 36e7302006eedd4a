/** Opens a file that is already open in an editor, from another editor's File menu and from the system. */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import {
  editorInPanel,
  openAddition,
  openFromWorkbook,
  panelTab,
  pickPath,
  startChat,
  surfacesOf,
  workbookInPanel,
  workbookWithKeys,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { deckSaying, homeWithoutAutosave } from "../slides-host/behind-the-page.ts";
import { threadWithFiles } from "./preview-samples.ts";

const BOOK = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c></row>' }]);

test("opening a file that already has an editor shows that editor beside its own thread", async () => {
  const chat = await startChat(homeWithoutAutosave());
  const { launcher, window } = chat;
  const first = await threadWithFiles(chat, { "一月.xlsx": BOOK, "一月.pptx": deckSaying("一") });
  const firstThread = chat.threadId;
  await first.open("一月.xlsx");
  await workbookInPanel(chat, "一月.xlsx");
  await first.open("一月.pptx");
  await editorInPanel(launcher, "一月.pptx");

  await chat.goHome();
  const second = await threadWithFiles(chat, { "二月.xlsx": BOOK, "二月.pptx": deckSaying("二") });
  const secondThread = chat.threadId;
  await second.open("二月.pptx");
  const editor = await editorInPanel(launcher, "二月.pptx");
  await editor.press("ControlOrMeta+o");
  await pickPath(window, first.pathOf("一月.pptx"));
  await editorInPanel(launcher, "一月.pptx");
  expect(chat.threadId).toBe(firstThread);
  launcher.program.launchAgain([second.pathOf("二月.pptx")]);
  await editorInPanel(launcher, "二月.pptx");
  expect([chat.threadId, (await surfacesOf(launcher)).length]).toEqual([secondThread, 2]);

  await second.open("二月.xlsx");
  await openFromWorkbook(await workbookInPanel(chat, "二月.xlsx"), window, first.pathOf("一月.xlsx"));
  await workbookWithKeys(chat, "一月.xlsx");
  const workbooks = "xlsxSurface.invoke({ kind: 'snapshot' }).then(({ data }) => data.surfaces.length)";
  expect([chat.threadId, await chat.page.evaluate(workbooks)]).toEqual([firstThread, 2]);
});

test("a workbook moves to the other thread that opens it, and its changes stay unsaved", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const folder = home.path("材料");
  const path = home.write("材料/一月.xlsx", BOOK);
  const beginThread = async () => {
    await chat.goHome();
    await openAddition(chat.page, "选择工作文件夹");
    await chat.page.getByRole("button", { name: "选择电脑上的文件夹…", exact: true }).click();
    await pickPath(chat.window, folder, "folder");
    return threadWithFiles(chat, {}, ["一月.xlsx"]);
  };
  const first = await beginThread();
  const firstThread = chat.threadId;
  await first.open("一月.xlsx");
  await workbookWithKeys(chat, "一月.xlsx");
  await chat.window.keyboard.type("42");
  await chat.window.keyboard.press("Enter");
  await panelTab(chat.page, "一月.xlsx").locator("..").getByRole("img", { name: "有未保存的更改" }).waitFor();

  const second = await beginThread();
  await second.open("一月.xlsx");
  await workbookWithKeys(chat, "一月.xlsx");
  const valueInFile = async () =>
    (await openWorkbookBytes(readFileSync(path), "a.xlsx")).readRange({
      sheetId: "sheet-1",
      range: { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 },
    }).cells[0]?.value;
  const lifecycles =
    "xlsxSurface.invoke({ kind: 'snapshot' }).then(({ data }) => data.surfaces.map((it) => it.lifecycle))";
  await expect.poll(() => chat.page.evaluate(lifecycles)).toEqual(["active-visible"]);
  expect([await valueInFile(), chat.threadId === firstThread]).toEqual([7, false]);
  await chat.window.keyboard.press("ControlOrMeta+s");
  await expect.poll(valueInFile).toBe(42);
});
