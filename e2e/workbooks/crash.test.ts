import { existsSync, readdirSync, readFileSync, renameSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { type WorkbookSaveRequest, workbookSaveRequestSchema } from "../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { threadWithFiles } from "../conversation/preview-samples.ts";
import {
  answerDialog,
  Chat,
  type Home,
  panelTab,
  pickFromThreadMenu,
  pickFromUserMenu,
  pickPath,
  shownWorkbook,
  startChat,
  startLauncher,
  until,
  workbookWithKeys,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const cellsIn = async (path: string) => cellsOf(await openWorkbookBytes(readFileSync(path), "a.xlsx"));

/**
 * Waits until one of the recovery copies has these cells, and can be offered. The first copy may be written while the
 * last keys are still arriving.
 */
function copied({ userData }: Home, expected: ReturnType<typeof cellsOf>): Promise<unknown> {
  const copies = join(userData, "xlsx-recovery-copies");
  return until("the copy with all that was typed", async () => {
    const offers = existsSync(copies) ? readdirSync(copies).filter((name) => name.endsWith(".json")) : [];
    // A copy may be replaced while it is being read.
    const books = offers.map((name) => cellsIn(join(copies, name.replace("json", "xlsx"))).catch(() => undefined));
    return (await Promise.all(books)).some((cells) => isDeepStrictEqual(cells, expected));
  });
}

test("unsaved changes are offered for recovery at the next start after a crash, and again when their file is opened", async () => {
  const home = testHome();
  let chat = await startChat(home);
  const budget = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c><c r="B1"><v>8</v></c></row>' }]);
  const { open, pathOf } = await threadWithFiles(chat, { "预算.xlsx": budget, "名单.xlsx": budget });
  const cells = () => cellsIn(pathOf("预算.xlsx"));
  const title = (await chat.page.getByRole("heading", { level: 1 }).textContent()) ?? "";
  await open("名单.xlsx");
  await workbookWithKeys(chat, "名单.xlsx");
  await chat.window.keyboard.type("1250");
  await chat.window.keyboard.press("Enter");
  await copied(home, { A1: 1250, B1: 8 });
  await open("预算.xlsx");
  await workbookWithKeys(chat, "预算.xlsx");
  await chat.window.keyboard.type("42");
  await chat.window.keyboard.press("Enter");
  await chat.window.keyboard.type("half a senten");
  await copied(home, { A1: 42, B1: 8, A2: "half a senten" });
  const { program } = chat.launcher;
  await program.kill();
  expect(await cells()).toEqual({ A1: 7, B1: 8 });

  const moved = home.path("已归档.xlsx");
  renameSync(pathOf("名单.xlsx"), moved);

  chat = new Chat(await startLauncher(home, { env: program.env }), chat.model);
  const question = chat.window.getByRole("dialog");
  await question.getByText("“名单.xlsx”有更改尚未保存").waitFor();
  await answerDialog(chat.window, "恢复");
  await question.getByText("“预算.xlsx”有更改尚未保存").waitFor();
  await answerDialog(chat.window, "稍后");
  await workbookWithKeys(chat, "名单.xlsx");
  await chat.window.keyboard.press("ControlOrMeta+s");
  await pickPath(chat.window, home.path("名单.xlsx"));
  await expect.poll(() => cellsIn(home.path("名单.xlsx")).catch(() => {})).toEqual({ A1: 1250, B1: 8 });
  expect(await cellsIn(moved)).toEqual({ A1: 7, B1: 8 });

  await chat.open(title);
  // The workbook that was restored before may still be visible for a moment.
  const view = await until("the offer in its workbook", async () => {
    const shown = await shownWorkbook(chat);
    const restore = shown.getByRole("button", { name: "恢复", exact: true }).and(shown.locator("[role*=dialog] *"));
    return (await restore.isVisible()) && restore.click().then(() => shown);
  });
  const recovered = panelTab(chat.page, "预算.xlsx（已恢复）").locator("..");
  const unsaved = recovered.getByRole("img", { name: "有未保存的更改" });
  await unsaved.waitFor();
  await view.getByRole("button", { name: "保存", exact: true }).first().click();
  await unsaved.waitFor({ state: "hidden" });
  await expect.poll(cells).toEqual({ A1: 42, B1: 8, A2: "half a senten" });
});

test("a recovered workbook opens beside its conversation, and is saved into its own file", async () => {
  const home = testHome();
  let chat = await startChat(home);
  const bytes = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c></row>' }]);
  const { open, pathOf } = await threadWithFiles(chat, { "预算.xlsx": bytes });
  await open("预算.xlsx");
  await workbookWithKeys(chat, "预算.xlsx");
  await chat.window.keyboard.type("42");
  await chat.window.keyboard.press("Enter");
  await copied(home, { A1: 42 });
  const { program } = chat.launcher;
  await program.kill();

  chat = new Chat(await startLauncher(home, { env: program.env }), chat.model);
  await answerDialog(chat.window, "恢复");
  // The restored workbook can be edited further.
  const workbook = await workbookWithKeys(chat, "预算.xlsx");
  await workbook.getByText("有未保存的更改").waitFor();
  await chat.window.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => cellsIn(pathOf("预算.xlsx"))).toEqual({ A1: 42 });
});

test("a recovered workbook whose conversation was deleted opens among the person's own documents", async () => {
  const home = testHome();
  let chat = await startChat(home);
  const bytes = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c></row>' }]);
  const { open } = await threadWithFiles(chat, { "预算.xlsx": bytes });
  const title = (await chat.page.getByRole("heading", { level: 1 }).textContent()) ?? "";
  await open("预算.xlsx");
  await workbookWithKeys(chat, "预算.xlsx");
  await chat.window.keyboard.type("42");
  await chat.window.keyboard.press("Enter");
  await copied(home, { A1: 42 });
  await chat.goHome();
  await pickFromThreadMenu(chat.page, title, "删除");
  await pickFromUserMenu(chat.page, "回收站");
  const deleted = chat.page.getByRole("row", { name: title });
  await deleted.getByRole("button", { name: "彻底删除" }).click();
  await chat.page.getByRole("alertdialog").getByRole("button", { name: "彻底删除" }).click();
  await deleted.waitFor({ state: "detached" });
  await panelTab(chat.page, "预算.xlsx").waitFor();
  const { program } = chat.launcher;
  await program.kill();

  chat = new Chat(await startLauncher(home, { env: program.env }), chat.model);
  await answerDialog(chat.window, "恢复");
  await panelTab(chat.page, "预算.xlsx（已恢复）").waitFor();
  const workbook = await workbookWithKeys(chat, "预算.xlsx");
  await workbook.getByText("有未保存的更改").waitFor();
});

test("the recovery copy includes what is in the cell editor, until Escape discards that", async () => {
  const copies: WorkbookSaveRequest[] = [];
  const writeRecoveryCopy = (copy: WorkbookSaveRequest) => void copies.push(workbookSaveRequestSchema.parse(copy));
  const bytes = smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>7</v></c></row>` }]);
  const { page, untilOpen, problems, close } = await openWorkbookPage({
    bytes,
    name: "a.xlsx",
    answers: { writeRecoveryCopy },
  });
  await untilOpen();
  for (const [text, edit] of [
    ["1250", { row: 0, column: 0, value: 1250 }],
    ["=A1*2", { row: 0, column: 0, formula: "=A1*2" }],
  ] as const) {
    await page.keyboard.type(text);
    await expect.poll(() => copies.at(-1)?.edits).toMatchObject([edit]);
    await page.keyboard.press("Escape");
    await expect.poll(() => copies.at(-1)?.edits).toEqual([]);
  }
  expect(problems).toEqual([]);
  await close();
});
