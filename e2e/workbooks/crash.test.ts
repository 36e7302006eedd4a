import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { threadWithFiles } from "../conversation/preview-samples.ts";
import { Chat, panelTab, shownWorkbook, startChat, startLauncher, until, workbookWithKeys } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("what a person typed and never saved is offered after the program was killed", async () => {
  const home = testHome();
  let chat = await startChat(home);
  const budget = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c><c r="B1"><v>8</v></c></row>' }]);
  const { open, pathOf } = await threadWithFiles(chat, { "预算.xlsx": budget });
  const cells = async () => cellsOf(await openWorkbookBytes(readFileSync(pathOf("预算.xlsx")), "a.xlsx"));
  const title = (await chat.page.getByRole("heading", { level: 1 }).textContent()) ?? "";
  await open("预算.xlsx");
  await workbookWithKeys(chat, "预算.xlsx");
  await chat.window.keyboard.type("42");
  await chat.window.keyboard.press("Enter");
  const copies = join(home.userData, "xlsx-recovery-copies");
  await until("the copy", () => existsSync(copies) && readdirSync(copies).some((name) => name.endsWith(".json")));
  const { program } = chat.launcher;
  await program.kill();
  expect(await cells()).toEqual({ A1: 7, B1: 8 });

  chat = new Chat(await startLauncher(home, { env: program.env }), chat.model);
  await chat.open(title);
  const view = await shownWorkbook(chat);
  await view.getByRole("button", { name: "恢复", exact: true }).and(view.locator("[role*=dialog] *")).click();
  const unsaved = panelTab(chat.page, "预算.xlsx").locator("..").getByRole("img", { name: "有未保存的更改" });
  await unsaved.waitFor();
  await view.getByRole("button", { name: "保存", exact: true }).first().click();
  await unsaved.waitFor({ state: "hidden" });
  await expect.poll(cells).toEqual({ A1: 42, B1: 8 });
});
