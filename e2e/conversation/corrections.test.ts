import { readFileSync } from "node:fs";
import { expect, onTestFinished, test } from "vitest";
import type { JsonObject } from "../../ai-core/index.ts";
import { textBox } from "../../pptx-runtime/mcp/testing/decks.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import {
  Chat,
  editorInPanel,
  gridHasKeys,
  panelTab,
  restart,
  startLauncher,
  startScriptedModel,
  workbookInPanel,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { chooseSlide } from "../slides/slide-list.ts";

const call = (name: string, input: JsonObject) => ({ name, input });
const plan = (...operations: JsonObject[]) => call("propose_operations", { summary: "填预算", operations });
const page = (text: string) => call("append_slide", { ops: [textBox(text)], unit: "px" });
const retitle = (slide: number, text: string) =>
  call("apply_ops", {
    ops: [{ op: "setText", target: { slide, el: "sp_1" }, paragraphs: [{ runs: [{ text }] }] }],
  });

const budget = (...more: (string | number)[][]) => ({
  op: "set_range",
  sheetId: "Sheet1",
  start: "A1",
  values: [["房租", 3000], ["餐饮", 1800], ...more],
});

async function cellsIn(path: string): Promise<unknown[]> {
  const book = await openWorkbookBytes(readFileSync(path), "a.xlsx");
  const range = { startRow: 0, startColumn: 0, endRow: 9, endColumn: 3 };
  return book.readRange({ sheetId: book.file.sheets[0]?.id ?? "", range }).cells.map(({ value }) => value);
}

test("an agent doesn't write over what the person has corrected, also when the program was started anew", async () => {
  const home = testHome();
  const { model, env } = await startScriptedModel(home);
  onTestFinished(() => model.close());
  let chat = new Chat(await startLauncher(home, { env }), model);
  await chat.addModel();
  await chat.ask(
    "做一份汇报和一份预算",
    {
      toolCalls: [
        call("open_pptx", { workingPath: "output/汇报.pptx", createIfMissing: true }),
        page("华东市场"),
        page("计划"),
      ],
    },
    { toolCalls: [call("open_xlsx", { workingPath: "output/预算.xlsx", createIfMissing: true }), plan(budget())] },
    { text: "都做好了。" },
  );
  const { keyboard } = chat.window;
  await panelTab(chat.page, "预算.xlsx").click();
  const workbook = await workbookInPanel(chat, "预算.xlsx");
  await workbook.getByRole("textbox", { name: "名称框" }).fill("B1");
  await keyboard.press("Enter");
  await gridHasKeys(workbook);
  const workbookPath = (await panelTab(chat.page, "预算.xlsx").getAttribute("title")) ?? "";
  await keyboard.type("3200");
  await keyboard.press("Enter");
  await keyboard.press("ControlOrMeta+s");
  await expect.poll(() => cellsIn(workbookPath)).toContain(3200);

  await panelTab(chat.page, "汇报.pptx").click();
  const editor = await editorInPanel(chat.launcher, "汇报.pptx");
  await chooseSlide(editor, 2);
  await editor.click([100, 125], { clickCount: 2 });
  await editor.press("ControlOrMeta+a");
  await editor.type("长三角市场");
  await editor.press("Escape");
  expect((await editor.save())("ppt/slides/slide2.xml")).toContain("长三角市场");

  const title = (await chat.page.getByRole("heading", { level: 1 }).textContent()) ?? "";
  chat = new Chat(await restart(chat.launcher), model);
  await chat.open(title);
  await chat.ask(
    "预算加上交通，汇报的标题更醒目一些",
    { toolCalls: [call("open_xlsx", { workingPath: "output/预算.xlsx" }), plan(budget(["交通", 400]))] },
    { toolCalls: [plan({ ...budget(), start: "A3", values: [["交通", 400]] })] },
    {
      toolCalls: [
        call("open_pptx", { workingPath: "output/汇报.pptx" }),
        retitle(1, "华东市场！"),
        retitle(2, "计划！"),
      ],
    },
    { toolCalls: [retitle(2, "计划！")] },
    { text: "改好了。" },
  );
  expect(model.requests.at(-1)?.toolOutputs.slice(-7)).toEqual([
    expect.stringContaining("is open"),
    expect.stringContaining("They now hold B1: 3200."),
    expect.stringContaining("applied"),
    expect.stringContaining("is open"),
    expect.stringContaining('It now says on page 2: "长三角市场".'),
    expect.stringContaining("The answer to an earlier call of this step"),
    expect.stringContaining('"applied": true'),
  ]);
  expect(await cellsIn(workbookPath)).toEqual(["房租", 3200, "餐饮", 1800, "交通", 400]);
});
