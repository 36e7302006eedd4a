import { expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../testing/agent-on-file.ts";
import { connectAgent, HANDSHAKE } from "../testing/connected-agent.ts";
import { XlsxBridgeState } from "./bridge-state.ts";

const BOOK = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c></row>' }]);
const sheetId = "sheet-1";

async function connect(bytes: Uint8Array = BOOK) {
  const book = await openForAgents(bytes);
  const ready = vi.fn(async () => {});
  const surface = { ...book.surface, loadRange: vi.fn(book.surface.loadRange), bindWorkbook: async () => false };
  return { ...book, surface, ready, ...connectAgent(surface, ready) };
}

test("requests are only answered by the instance of the page for which they were meant, and plans in their order", async () => {
  const { ask, send, ready, sheet } = await connect();
  expect(await ask("read_cells", { addresses: ["A1"] })).toMatchObject({ error: { code: "XLSX_IDENTITY_STALE" } });
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalledWith(HANDSHAKE);
  expect(await ask("read_cells", { addresses: ["A1", "B1"] })).toMatchObject({
    ok: true,
    result: "A1: 7\nB1: (empty)",
    endRevision: 4,
  });
  expect(await ask("read_cells", { addresses: [] })).toMatchObject({ ok: false, error: { code: "XLSX_READ_FAILED" } });

  const plan = (value: number, capability = "c1") => ({
    summary: "s",
    capability,
    operations: [{ op: "set_cell", sheetId, address: "A1", value }],
  });
  expect(await ask("propose_operations", plan(1, "c0"))).toMatchObject({ error: { code: "XLSX_CAPABILITY_STALE" } });
  const [first, second] = await Promise.all([ask("propose_operations", plan(1)), ask("propose_operations", plan(2))]);
  expect([first.endRevision, second.endRevision]).toEqual([5, 6]);
  expect(await ask("read_cells", { addresses: ["A1"] })).toMatchObject({ result: "A1: 2" });

  sheet.insertRowsBefore(0, 1);
  expect(await ask("propose_operations", plan(8))).toMatchObject({ error: { code: "XLSX_REVISION_STALE" } });
  expect(await ask("read_cells", { addresses: ["A2"] })).toMatchObject({ result: "A2: 2" });

  const halfway = [...plan(3).operations, { op: "delete_table", sheetId, tableName: "Nowhere" }];
  const failed = await ask("propose_operations", { ...plan(3), operations: halfway });
  expect(failed).toMatchObject({ ok: false, result: { partiallyApplied: true }, endRevision: 7 });
  const insert = { op: "insert_rows", sheetId, row: 1, count: 1 };
  await ask("propose_operations", { ...plan(0), operations: [insert] });
  expect(await ask("propose_operations", plan(9), { revision: 7 })).toMatchObject({
    error: { code: "XLSX_REVISION_STALE" },
  });
});

test("an agent is told once that the person has undone its edit, unless they have repeated it", async () => {
  const { ask, send, ready, runtime } = await connect();
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  const write = (summary: string, value: number) => {
    const operations = [{ op: "set_cell", sheetId, address: "A1", value }];
    return ask("propose_operations", { summary, capability: "c1", operations });
  };
  const read = async () => (await ask("read_cells", { addresses: ["A1"] })).result;
  await write("one", 1);
  await write("two", 2);
  await runtime.api.undo();
  await runtime.api.undo();
  await runtime.api.redo();
  expect(await read()).toBe("The person has undone these edits of yours: two\nA1: 1");
  expect(await read()).toBe("A1: 1");
});

test("an agent can only replace the person's new content of a cell after it was told of it", async () => {
  const { ask, send, ready, sheet, runtime } = await connect();
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  const read = (range: string) => ask("read_range", { range });
  const write = (...operations: object[]) => ask("propose_operations", { summary: "s", capability: "c1", operations });
  const column = { op: "set_range", sheetId: "Sheet1", start: "A1", values: [[1], [2], [3]] };
  const cell = (row: number) => sheet.getRange(row, 0);
  cell(0).setValue(70);
  await read("A1:A3");
  expect(await write(column)).toMatchObject({ ok: true });

  cell(1).setValue(9500);
  cell(2).setFontWeight("bold");
  expect(await write({ ...column, start: "B1" })).toMatchObject({ ok: true });
  expect(await write(column)).toMatchObject({
    ok: false,
    tellsChanges: true,
    error: { message: expect.stringContaining("hold A2: 9500.") },
  });
  expect(cell(1).getValue()).toBe(9500);
  expect(await write(column)).toMatchObject({ ok: true });

  cell(1).setValue("mine");
  expect([await read("A1:A3"), await read("A1:A3")]).toMatchObject([{ tellsChanges: true }, { tellsChanges: false }]);
  expect(await write(column)).toMatchObject({ ok: true });

  await runtime.api.undo();
  expect(await write({ op: "insert_rows", sheetId, row: 1, count: 1 }, column)).toMatchObject({ ok: false });
});

test("cells that return when an agent's deletion is undone are known to the agent, but not other changes by undo", async () => {
  const { ask, send, ready, runtime } = await connect();
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  let { revision } = HANDSHAKE;
  const read = () => ask("read_cells", { addresses: ["C1"] });
  const write = async (...operations: object[]) => {
    const reply = await ask("propose_operations", { summary: "s", capability: "c1", operations }, { revision });
    revision = reply.endRevision;
    return reply;
  };
  const deletion = { op: "delete_cols", sheetId, column: "A", count: 1 };
  await read();
  await write({ op: "set_cell", sheetId, address: "B1", value: 8 }, deletion);
  await runtime.api.undo();
  await read();
  expect(await write(deletion)).toMatchObject({ ok: true });
  const message = expect.stringContaining("They now hold A1: (empty).");
  expect(await write(deletion)).toMatchObject({ ok: false, error: { message } });
});

test("an agent is told which sheets the person has added, renamed or removed, also in the error of a failed call", async () => {
  const { ask, send, ready, runtime, save } = await connect();
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  const write = (...operations: object[]) => ask("propose_operations", { summary: "s", capability: "c1", operations });
  const read = async () => (await ask("read_cells", { addresses: ["A1"], sheetId: "Sheet1" })).result;
  await read();
  await write({ op: "add_sheet", name: "Totals" }, { op: "add_sheet", name: "List" });
  expect(await read()).toBe("A1: 7");
  const { result: earlier } = await ask("remember", {});

  const workbook = runtime.api.getActiveWorkbook()!;
  workbook.deleteSheet(workbook.getSheetByName("Totals")!);
  workbook.getSheetByName("List")?.setName("Orders");
  workbook.insertSheet("Mine");
  const changes = 'removed "Totals", renamed "List" to "Orders", added "Mine".';
  expect(await write({ op: "set_cell", sheetId: "Totals", address: "A1", value: 1 })).toMatchObject({
    ok: false,
    error: { message: expect.stringContaining(changes) },
  });
  expect(await read()).toBe("A1: 7");

  const again = await connect((await save()).bytes);
  again.send("handshake", HANDSHAKE);
  await expect.poll(() => again.ready).toHaveBeenCalled();
  await again.ask("recall", { ...(earlier as object), isCertain: true });
  expect((await again.ask("read_cells", { addresses: ["A1"], sheetId: "Sheet1" })).result).toMatch(
    /removed "Totals", removed "List", added "Orders", added "Mine"\.\nA1: 7/,
  );
});

test("text that the person types during an agent's plan is protected, too", async () => {
  const { ask, send, ready, surface, runtime, sheet } = await connect();
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  const write = (...operations: object[]) => ask("propose_operations", { summary: "s", capability: "c1", operations });
  await ask("read_range", { range: "A1:C3" });
  const range = { startRow: 1, endRow: 1, startColumn: 2, endColumn: 2 };
  const typed = { range, value: { v: "mine" }, unitId: runtime.api.getActiveWorkbook()?.getId(), redoUndoId: "typed" };
  surface.loadRange.mockImplementationOnce(async () =>
    runtime.api.syncExecuteCommand("sheet.command.set-range-values", { ...typed, subUnitId: sheet.getSheetId() }),
  );
  expect(await write({ op: "copy_range", sheetId, source: "A1", target: "A3" })).toMatchObject({ ok: true });
  expect(sheet.getRange(1, 2).getValue()).toBe("mine");
  expect(await write({ op: "set_cell", sheetId, address: "C2", value: 1 })).toMatchObject({
    error: { message: expect.stringContaining('C2: "mine".') },
  });
});

test("an agent can insert and sort rows beside a cell that the person has typed, but not replace its content", async () => {
  const { ask, send, ready, sheet } = await connect();
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  let revision = 4;
  async function write(...operations: object[]) {
    const reply = await ask("propose_operations", { summary: "s", capability: "c1", operations }, { revision });
    revision = reply.endRevision;
    return reply;
  }
  const set = (address: string) => ({ op: "set_cell", sheetId, address, value: "agent's" });
  const insert = { op: "insert_rows", sheetId, row: 2, count: 2 };
  await ask("read_range", { range: "A1:A3" });
  const type = (row: number, text: string) => sheet.getRange(row, 1).setValue(text);

  type(4, "mine");
  expect(await write(insert, set("B5"))).toMatchObject({ ok: true });
  expect(sheet.getRange(6, 1).getValue()).toBe("mine");
  expect(await write({ ...insert, op: "delete_rows", row: 3 }, set("B4"))).toMatchObject({ ok: true });
  expect(await write(insert, set("B7"))).toMatchObject({ error: { message: expect.stringContaining('B5: "mine".') } });

  type(4, "mine again");
  const sort = { op: "sort_range", sheetId, byColumn: "B", order: "asc" };
  expect(await write({ ...sort, range: "A1:B4" })).toMatchObject({ ok: true });
  expect(await write({ ...sort, range: "A1:B5" })).toMatchObject({ ok: false });
  type(4, "mine at last");
  expect(await write({ op: "merge_cells", sheetId, range: "A5:B5" })).toMatchObject({ ok: false });
  type(4, "mine for good");
  expect(await write({ op: "delete_rows", sheetId, row: 5, count: 1 })).toMatchObject({ ok: false });
});

test("cells that the person has filled before an agent reads them are protected in the same way", async () => {
  const { ask, send, ready, sheet } = await connect();
  sheet.getRange(2, 1).setValue("mine");
  sheet.insertRowsBefore(0, 1);
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  await ask("get_workbook_context", {});
  const plan = { summary: "s", capability: "c1", operations: [{ op: "set_cell", sheetId, address: "B4", value: 1 }] };
  expect(await ask("propose_operations", plan)).toMatchObject({
    error: { message: expect.stringContaining('They now hold B4: "mine".') },
  });
  expect(await ask("propose_operations", plan)).toMatchObject({ ok: true });
});

test("requests wait until the file is loaded", async () => {
  const { ask, send, ready, state } = await connect();
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  state.flags.preloadComplete = false;
  state.lease.loads++;
  let answered = false;
  const answer = ask("read_cells", { addresses: ["A1"] }).then((reply) => {
    answered = true;
    return reply;
  });
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(answered).toBe(false);
  state.flags.preloadComplete = true;
  state.lease.loads--;
  expect(await answer).toMatchObject({ result: "A1: 7" });
});

test("changes since an agent's last turn aren't replaced by what it remembers", async () => {
  const first = await connect();
  first.send("handshake", HANDSHAKE);
  await expect.poll(() => first.ready).toHaveBeenCalled();
  const values = [
    ["房租", 3000, 1],
    ["餐饮", 1800, 2],
  ];
  const table = { op: "set_range", sheetId, start: "A1", values };
  const total = { op: "set_cell", sheetId, address: "B4", value: "=sum( B1:B2 )" };
  const share = { op: "set_formula", sheetId, address: "C4", formula: "=Costs[@Net]/B4" };
  const plan = (...operations: object[]) => ({ summary: "s", capability: "c1", operations });
  await first.ask("propose_operations", plan(table, total, share));
  first.sheet.getRange(1, 1).setValue(1900);
  const { result: earlier } = await first.ask("remember", {});
  const { bytes } = await first.save();

  const again = await connect(bytes);
  const { sheet, ask, send, ready } = again;
  sheet.getRange(0, 1).setValue(3200);
  sheet.getRange(2, 0).setValue("水电");
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  await ask("recall", { ...(earlier as object), isCertain: true });
  const longer = { ...table, values: [...values, ["交通", 400, 3]] };
  expect(await ask("propose_operations", plan(longer, total, share))).toMatchObject({
    error: { message: expect.stringContaining('hold B1: 3200; B2: 1900; A3: "水电".') },
  });
  expect(await ask("propose_operations", plan(longer))).toMatchObject({ ok: true });

  // After a file has got a new name, it isn't certain to which workbook the record belongs.
  const shorter = smallWorkbook([{ name: "Sales", rows: '<row r="1"><c r="A1"><v>7</v></c></row>' }]);
  for (const [opened, ok] of [
    [bytes, false],
    [BOOK, true],
    [shorter, true],
  ] as const) {
    const other = await connect(opened);
    other.send("handshake", HANDSHAKE);
    await expect.poll(() => other.ready).toHaveBeenCalled();
    await other.ask("recall", { ...(earlier as object), isCertain: false });
    expect(await other.ask("propose_operations", plan(table))).toMatchObject(ok ? { ok } : { error: {} });
  }
});

test("after a crash, the new page repeats the agents' writes before it is ready", async () => {
  const { ask, send, ready, state } = await connect();
  const write = (value: number) => ({
    summary: "",
    operations: [{ op: "set_cell", sheetId, address: `B${value}`, value }],
  });
  const recoveryJournal = { workbookSessionId: "w", liveSha: "l", writes: [write(1), write(2)] };
  send("resynced", { ...state.file, sessionId: "new", recoveryArtifactId: "artifact", recoveryJournal });
  send("handshake", HANDSHAKE);
  send("handshake", HANDSHAKE);
  await expect.poll(() => ready).toHaveBeenCalled();
  expect(state.file.sessionId).toBe("new");
  expect(await ask("read_cells", { addresses: ["B1", "B2"] })).toMatchObject({
    result: "B1: 1\nB2: 2",
    startRevision: 6,
  });

  send("invalidated", "gone");
  const broken = { ...recoveryJournal, writes: [{ ...write(3), partiallyApplied: true }] };
  send("resynced", { ...state.file, sessionId: "third", recoveryArtifactId: "second", recoveryJournal: broken });
  ready.mockClear();
  send("handshake", { ...HANDSHAKE, rendererEpoch: 2, capability: "c2" });
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(ready).not.toHaveBeenCalled();
});

test("a resync for another workbook, or without a newer epoch, is refused and changes nothing", () => {
  const state = new XlsxBridgeState({
    agentQueue: { enqueueXlsxPlan: async () => ({ ok: true }) },
    liveRevision: () => 0,
    replayJournal() {},
  });
  const resync = { workbookSessionId: "w", sidecarSessionId: "s", rendererEpoch: 5 };
  state.setIdentity({ workbookSessionId: "w", rendererEpoch: 5 });
  expect(() => state.applyResync(resync)).toThrow("must advance");
  expect(() => state.applyResync({ ...resync, workbookSessionId: "x", rendererEpoch: 6 })).toThrow(
    "different workbook",
  );
  const next = { ...resync, rendererEpoch: 6 };
  state.applyResync(next);
  state.applyResync(next);
  expect(state.generation).toBe(1);
  expect(() => state.applyResync({ ...next, sidecarSessionId: "t" })).toThrow("conflicts");
  expect(() => state.applyResync(resync)).toThrow("stale");
  expect(() => state.setIdentity({ workbookSessionId: "w", rendererEpoch: 5 })).toThrow("does not match");
  expect(() => state.setIdentity({ workbookSessionId: "", rendererEpoch: 5 })).toThrow(TypeError);
  expect(state).toMatchObject({ identity: null, degraded: true, pendingResync: next });
});
