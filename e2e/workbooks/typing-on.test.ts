import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import type { JsonObject } from "../../ai-core/index.ts";
import { deferred } from "../../shared/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { gridHasKeys, panelTab, shownWorkbook, startChat, workbookInPanel } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const call = (name: string, input: JsonObject) => ({ name, input });
const plan = (...operations: JsonObject[]) => call("propose_operations", { summary: "填预算", operations });
const sheet = { sheetId: "Sheet1" };

async function textIn(path: string, row: number, column: number): Promise<unknown> {
  const book = await openWorkbookBytes(readFileSync(path), "a.xlsx");
  const range = { startRow: row, startColumn: column, endRow: row, endColumn: column };
  return book.readRange({ sheetId: book.file.sheets[0]?.id ?? "", range }).cells[0]?.value;
}

test("after a pause in typing, people can continue in the same cell, even if an agent has inserted rows above and saved", async () => {
  const chat = await startChat(testHome());
  const { keyboard } = chat.window;
  const create = call("open_xlsx", { workingPath: "output/预算.xlsx", createIfMissing: true });
  const table = { op: "set_range", ...sheet, start: "A1", values: [["房租", 3000]] };
  await chat.ask("做份预算", { toolCalls: [create, plan(table)] }, { text: "好了" });
  const workbook = await shownWorkbook(chat);
  const path = (await panelTab(chat.page, "预算.xlsx").getAttribute("title")) ?? "";

  const typed = deferred<void>();
  const insert = { op: "insert_rows", ...sheet, row: 1, count: 2 };
  chat.model.script({ toolCalls: [plan(insert)], hold: typed.promise }, { text: "加好了" });
  await chat.send("上面空两行");
  await workbook.getByRole("textbox", { name: "名称框" }).fill("B5");
  await keyboard.press("Enter");
  await gridHasKeys(workbook);
  await keyboard.type("half");
  typed.resolve();
  await chat.list.getByText("加好了").waitFor();
  await chat.idle();
  await keyboard.type("way");
  await keyboard.press("Enter");
  await keyboard.press("ControlOrMeta+s");
  await expect.poll(() => textIn(path, 6, 1)).toBe("halfway");
});

test("an agent can edit a workbook while the person types in a cell, but not that cell", async () => {
  const chat = await startChat(testHome());
  const { model, window } = chat;
  const set = (address: string, value: string) => ({ op: "set_cell", ...sheet, address, value });
  const create = call("open_xlsx", { workingPath: "output/预算.xlsx", createIfMissing: true });
  await chat.ask("做份预算", { toolCalls: [create, plan(set("A1", "房租"))] }, { text: "好了" });
  const workbook = await shownWorkbook(chat);

  /** Types while an agent's changes are being made. Returns the agent's result, and the text. */
  async function besideTyping(cell: string, ...operations: JsonObject[]) {
    const typing = deferred<void>();
    const told = `${cell} 之后。`;
    model.script({ toolCalls: [plan(...operations)], hold: typing.promise }, { text: told });
    await chat.send("接着填");
    await workbook.getByRole("textbox", { name: "名称框" }).fill(cell);
    await window.keyboard.press("Enter");
    await gridHasKeys(workbook);
    let typed = "half ";
    await window.keyboard.type(typed);
    typing.resolve();
    for (let key = 0; !(await chat.list.getByText(told).isVisible()); key++) {
      await window.keyboard.type(`${key % 10}`);
      typed += key % 10;
    }
    await window.keyboard.press("Enter");
    await chat.idle();
    return { outcome: model.requests.at(-1)?.toolOutputs.at(-1), typed };
  }
  const refused = await besideTyping("D8", set("D8", "agent's"));
  expect(refused.outcome).toContain("the person is typing in D8");

  const addSheet = { op: "add_sheet", name: "汇总" };
  const elsewhere: JsonObject[] = [
    { op: "insert_rows", row: 1, count: 1 },
    { op: "merge_cells", range: "A5:B5" },
    { op: "add_table", range: "D1:E3", name: "T" },
    { op: "sort_range", range: "D1:E3", byColumn: "D", order: "asc" },
  ];
  const expected = ['A1: "房租"', 'A2: "餐饮"'];
  for (const [index, operations] of [
    [addSheet, set("A2", "餐饮")],
    ...elsewhere.map((one) => [{ ...one, sheetId: "汇总" }]),
  ].entries()) {
    const { outcome, typed } = await besideTyping(`E${index + 2}`, ...operations);
    expect(outcome).toContain("applied");
    expected.push(`E${index + 2}: "${typed}"`);
  }
  expected.push(`D8: "${refused.typed}"`, "The other cells are empty.");

  await chat.ask("读一遍", { toolCalls: [call("read_range", { range: "A1:F20" })] }, { text: "读完了。" });
  expect(model.requests.at(-1)?.toolOutputs.at(-1)).toBe(expected.join("\n"));
});

test("files that an agent opens meanwhile don't take the keyboard focus from somebody who is typing", async () => {
  const chat = await startChat(testHome());
  const { keyboard } = chat.window;
  const open = (name: string) => call("open_xlsx", { workingPath: `output/${name}.xlsx`, createIfMissing: true });
  const filled = [open("预算"), plan({ op: "set_cell", ...sheet, address: "A1", value: 1 })];
  await chat.ask("做份预算", { toolCalls: filled }, { text: "好了" });
  const budget = await shownWorkbook(chat);
  await budget.getByRole("textbox", { name: "名称框" }).fill("B5");
  await keyboard.press("Enter");
  await gridHasKeys(budget);

  const deck = call("open_pptx", { workingPath: "output/汇报.pptx", createIfMissing: true });
  const fill = { op: "add_sheet", name: "明细" };
  await chat.editor.click();
  await chat.editor.and(chat.page.locator(":focus")).waitFor();
  chat.model.script(
    { toolCalls: [open("名单")] },
    { toolCalls: [plan(fill)] },
    { toolCalls: [deck] },
    { text: "都好了" },
  );
  await keyboard.type("再来一份");
  await keyboard.press("Enter");
  let typed = "";
  while (!(await chat.list.getByText("都好了").isVisible())) {
    await keyboard.type("go on ", { delay: 40 });
    typed += "go on ";
  }
  await panelTab(chat.page, "汇报.pptx").waitFor();
  // The agent has delivered this workbook last, so it is shown again.
  await workbookInPanel(chat, "名单.xlsx");
  await keyboard.type("end");
  await expect.poll(() => chat.editor.textContent()).toBe(`${typed}end`);

  // While a person is typing in a workbook, a new file is only added as a tab.
  await panelTab(chat.page, "预算.xlsx").click();
  const workbook = await workbookInPanel(chat, "预算.xlsx");
  const typing = deferred<void>();
  const write = call("write_file", { path: "output/备忘.md", content: "# 备忘" });
  const deliver = call("send_file_to_user", { paths: ["output/备忘.md"] });
  const more = call("open_pptx", { workingPath: "output/续篇.pptx", createIfMissing: true });
  chat.model.script(
    { toolCalls: [write, deliver], hold: typing.promise },
    { toolCalls: [more, open("续表")] },
    { text: "又好了" },
  );
  await chat.send("写份备忘");
  await workbook.getByRole("textbox", { name: "名称框" }).fill("H2");
  await keyboard.press("Enter");
  await gridHasKeys(workbook);
  typing.resolve();
  typed = "";
  while (!(await chat.list.getByText("又好了").isVisible())) {
    await keyboard.type("go on ", { delay: 40 });
    typed += "go on ";
  }
  for (const name of ["备忘", "续篇.pptx", "续表.xlsx"]) await panelTab(chat.page, name).waitFor();
  await keyboard.type("end");
  await keyboard.press("Enter");
  await keyboard.press("ControlOrMeta+s");
  const path = (await panelTab(chat.page, "预算.xlsx").getAttribute("title")) ?? "";
  await expect.poll(() => textIn(path, 1, 7)).toBe(`${typed}end`);
});
