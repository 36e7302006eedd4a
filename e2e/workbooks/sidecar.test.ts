import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { threadWithFiles } from "../conversation/preview-samples.ts";
import { answerDialog, gridHasKeys, startChat, workbookWithKeys } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const budget = (value: number) => smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>${value}</v></c></row>` }]);

test("a save asks before it overwrites another program's changes, and still works after the sidecar has crashed", async () => {
  const chat = await startChat(testHome());
  const { open, pathOf } = await threadWithFiles(chat, { "预算.xlsx": budget(7) });
  const path = pathOf("预算.xlsx");
  await open("预算.xlsx");
  const view = await workbookWithKeys(chat, "预算.xlsx");
  const status = view.getByTestId("status");
  const { keyboard } = chat.window;
  const type = async (text: string) => {
    await keyboard.type(text);
    await keyboard.press("Enter");
  };
  const cells = async () => cellsOf(await openWorkbookBytes(readFileSync(path), "a.xlsx"));

  await type("8");
  writeFileSync(path, budget(100));
  await keyboard.press("ControlOrMeta+s");
  await view.getByRole("alertdialog").getByRole("button", { name: "取消" }).click();
  await gridHasKeys(view);
  expect(await cells()).toEqual({ A1: 100 });
  await keyboard.press("ControlOrMeta+s");
  await view
    .getByRole("alertdialog")
    .getByRole("button", { name: "另存为副本…" })
    .and(view.locator(":focus"))
    .waitFor();
  await keyboard.press("Enter");
  expect(await chat.window.getByRole("dialog").getByLabel("文件名").inputValue()).toBe("预算 (1).xlsx");
  await answerDialog(chat.window, "取消");
  await gridHasKeys(view);
  await keyboard.press("ControlOrMeta+s");
  await view.getByRole("alertdialog").getByRole("button", { name: "覆盖文件" }).click();
  await status.getByText("已保存").waitFor();
  expect(await cells()).toEqual({ A1: 8 });
  await gridHasKeys(view);

  if (process.platform !== "win32") {
    const { pid } = chat.launcher.program.process;
    const sidecar = execFileSync("pgrep", ["-P", String(pid), "-f", "xlsx-sidecar"], { encoding: "utf8" });
    process.kill(Number(sidecar), "SIGKILL");
  }
  await type("9");
  await keyboard.press("ControlOrMeta+s");
  await expect.poll(cells).toEqual({ A1: 8, A2: 9 });
});
