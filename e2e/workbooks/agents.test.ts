import { readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { JsonObject } from "../../ai-core/index.ts";
import { connectMcp } from "../../backend/office/mcp-connection.ts";
import { openWorkbookFile } from "../../xlsx-runtime/file/index.ts";
import { XLSX_CAPABILITY_HEADER, XLSX_PROCESS_TOKEN_HEADER } from "../../xlsx-runtime/mcp/portable.ts";
import { gridHasKeys, panelTab, shownWorkbook, startChat, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const call = (name: string, input: JsonObject) => ({ toolCalls: [{ name, input }] });
const plan = (summary: string, ...operations: JsonObject[]) => call("propose_operations", { summary, operations });
const sheet = { sheetId: "sheet-1" };

async function valuesIn(path: string): Promise<unknown[]> {
  const workbook = await openWorkbookFile(path);
  const range = { startRow: 0, startColumn: 0, endRow: 9, endColumn: 9 };
  const { cells } = await workbook.readRange({ ...sheet, range });
  return cells.map(({ value }) => value);
}

test("an agent creates a workbook beside the conversation, and edits it further in its next answer", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const outputs = () => chat.model.requests.at(-1)?.toolOutputs ?? [];
  await chat.ask(
    "做一份预算表",
    call("open_xlsx", { workingPath: "output/预算.xlsx", createIfMissing: true }),
    plan(
      "填表",
      {
        op: "set_range",
        ...sheet,
        start: "A1",
        values: [
          ["房租", 3000],
          ["餐饮", 1800],
        ],
      },
      { op: "set_formula", ...sheet, address: "B3", formula: "=SUM(B1:B2)" },
    ),
    call("read_range", { range: "A1:B3" }),
    { text: "做好了。" },
  );
  expect(outputs().at(-1)).toContain("B3: =SUM(B1:B2) [4800]");
  const projects = join(home.folder, ".quorvel", "projects");
  const [name = ""] = readdirSync(projects, { recursive: true, encoding: "utf8" }).filter((each) =>
    each.endsWith(".xlsx"),
  );
  const path = join(projects, name);
  expect(await valuesIn(path)).toEqual(["房租", 3000, "餐饮", 1800, 4800]);
  await chat.list.getByText("预算", { exact: true }).first().waitFor();

  await chat.ask("房租涨了", plan("改房租", { op: "set_cell", ...sheet, address: "B1", value: 3500 }), {
    text: "改好了。",
  });
  expect(chat.model.requests.at(-1)?.userTexts.at(-1)).toContain("is open beside the conversation");
  expect((await valuesIn(path)).at(-1)).toBe(5300);

  const editor = await shownWorkbook(chat);
  await editor.getByRole("button", { name: "撤消" }).first().click();
  await chat.ask("现在呢", call("read_cells", { addresses: ["B1", "B3"] }), { text: "看过了。" });
  expect(outputs().at(-1)).toMatch(/3000.*4800/s);
});

test("when a person has replaced the agent's workbook by a new one, the agent's is opened again in a second tab", async () => {
  const chat = await startChat(testHome());
  const open = call("open_xlsx", { workingPath: "output/预算.xlsx", createIfMissing: true });
  const fill = plan("填表", { op: "set_cell", ...sheet, address: "A1", value: 3000 });
  await chat.ask("做一份预算表", open, fill, { text: "做好了。" });
  const editor = await shownWorkbook(chat);
  await editor.locator("main").click();
  await gridHasKeys(editor);
  await chat.window.keyboard.press("ControlOrMeta+n");
  await panelTab(chat.page, "未命名工作簿").waitFor();

  await chat.ask("再看看", open, call("read_cells", { addresses: ["A1"] }), { text: "看过了。" });
  expect(chat.model.requests.at(-1)?.toolOutputs.at(-1)).toContain("3000");
  await panelTab(chat.page, "预算.xlsx").waitFor();
  expect(await panelTab(chat.page, "未命名工作簿").count()).toBe(1);
});

test("a CSV file that an agent edits becomes an .xlsx file, in the same editor", async () => {
  const chat = await startChat(testHome());
  const table = { path: "output/流水.csv", content: "房租,3000" };
  const edit = { op: "set_cell", ...sheet, address: "B1", value: 3500 };
  await chat.ask(
    "改一改",
    call("write_file", table),
    call("open_xlsx", { workingPath: table.path }),
    plan("改房租", edit),
    { text: "改好了。" },
  );
  await chat.list.getByText("流水", { exact: true }).first().waitFor();
  await panelTab(chat.page, "流水.xlsx").waitFor();
  expect(await panelTab(chat.page, "流水.csv").count()).toBe(0);
  const surfaces = "xlsxSurface.invoke({ kind: 'snapshot' }).then(({ data }) => data.surfaces)";
  expect(await chat.page.evaluate(surfaces)).toHaveLength(1);
});

test("an MCP client with the process token can edit the workbook of the editor that runs alone", async () => {
  const token = "a secret that the driving program has chosen";
  const program = await testHome().start({ env: { QUORVEL_XLSX_STANDALONE: "1", QUORVEL_XLSX_SURFACE_NONCE: token } });
  const url = await until("the server", () => /ready; MCP listening on (\S+)/.exec(program.home.log)?.[1]);
  const admit = async (headers: Record<string, string>) => {
    const body = JSON.stringify({ threadId: "xlsx-standalone", toolProfile: "edit" });
    return (await fetch(new URL("/bootstrap", url), { method: "POST", headers, body })).json();
  };
  expect(await admit({})).toEqual({ error: "XLSX_PROCESS_TOKEN_INVALID" });
  const { capability } = await admit({ [XLSX_PROCESS_TOKEN_HEADER]: token });
  const agent = await connectMcp(new URL(url), { [XLSX_CAPABILITY_HEADER]: capability });
  onTestFinished(() => agent.close());
  const { sheets } = JSON.parse((await agent.call("get_workbook_context", {})).output);
  const cell = { sheetId: sheets[0].id, address: "B2" };
  await agent.call("propose_operations", {
    summary: "写",
    operations: [{ op: "set_formula", ...cell, formula: "=6*7" }],
  });
  expect((await agent.call("read_range", { range: "B2" })).output).toContain("[42]");
});
