import { FormulaCalculationSessionService } from "@univerjs/sheets-formula";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { deferred } from "../../../shared/index.ts";
import type {
  ResidentCloseReply,
  ResidentCloseRequest,
  WorkbookBridge,
  WorkbookSaveRequest,
} from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { cellsOf, windowOf } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { createTestHost } from "../testing/host.ts";
import type { ViewContext } from "../view/view-context.ts";
import { registerSaveBaseline } from "./baseline.ts";
import { compactStructuralOps } from "./compact-ops.ts";
import { writeRecoveryCopies } from "./recovery-copies.ts";
import { answerResidentClose } from "./resident-close.ts";
import { computeSaveState } from "./save-state.ts";
import { saveWorkbook } from "./saving.ts";
import { openInGrid } from "./testing/file-in-grid.ts";
import { savesOf } from "./testing/save-as-people-do.ts";
import { digestOf } from "./user-state.ts";

const BOOK = smallWorkbook([
  { name: "Data", rows: '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A1*2</f><v>2</v></c></row>' },
]);

async function openedView(bytes = BOOK, teach?: Parameters<typeof openInGrid>[2]) {
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  const book = await openInGrid(bytes, host.opened, teach);
  // Cells are only edited where there is a page.
  Object.assign(Object.getPrototypeOf(book.workbook), { isCellEditing: () => false });
  registerSaveBaseline(book.runtime, book.state, book.workbook);
  const view: ViewContext = { gridRef: { current: book.runtime }, lazyWorkbookRef: { current: book.state } };
  const messages: string[] = [];
  const saving = {
    view,
    setMessage: (text: string) => messages.push(text),
    setPendingEdits: () => {},
    reopen: vi.fn(async () => {}),
    onSaved: () => {},
  };
  const bridge = host.answers as unknown as WorkbookBridge;
  const savedCells = async (sheetId?: string) => {
    const bytes = host.saved.at(-1);
    return bytes && cellsOf(await openWorkbookBytes(bytes, "a.xlsx"), sheetId);
  };
  return {
    ...book,
    host,
    view,
    saving,
    bridge,
    messages,
    savedCells,
    save: () => saveWorkbook(saving, "save", bridge),
  };
}

let book: Awaited<ReturnType<typeof openedView>>;
beforeEach(async () => {
  book = await openedView();
});

test("after a save, only later edits are unsaved", async () => {
  const { sessionId } = book.state.file;
  const closed = vi.spyOn(book.bridge, "closeWorkbook");
  book.sheet.getRange("A2").setValue("first");
  expect(await book.save()).toBe(true);
  expect(closed.mock.calls).toEqual([[sessionId]]);
  expect(book.pending()).toBe(0);
  expect(computeSaveState(book.runtime, book.state).saveState.userDirty).toBe(false);
  book.sheet.insertRowsBefore(0, 1);
  book.sheet.getRange("A4").setValue("second");
  await book.save();
  expect(await book.savedCells()).toEqual({ A2: 1, B2: "=A2*2", A3: "first", A4: "second" });
  expect(await book.save()).toBe(true);
  expect(book.host.saved).toHaveLength(2);
});

test("a removed filter hides no rows in the file, also after rows were inserted in its list before a save", async () => {
  const row = (at: number, value: number, hidden = "") =>
    `<row r="${at}"${hidden}><c r="A${at}"><v>${value}</v></c></row>`;
  const bytes = smallWorkbook([
    {
      rows: row(1, 0) + row(2, 5) + row(3, 6, ' hidden="1"') + row(4, 7, ' hidden="1"'),
      after:
        '<autoFilter ref="A1:A4"><filterColumn colId="0"><filters><filter val="5"/></filters></filterColumn></autoFilter>',
    },
  ]);
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  const book = await openLoaded(bytes, undefined, host.opened);
  onTestFinished(() => void vi.unstubAllGlobals());
  const save = savesOf(host, book);
  const savedRows = async () => {
    const saved = await openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
    return windowOf(saved).rows.flatMap(({ row, hidden }) => (hidden ? row + 1 : []));
  };
  book.sheet.insertRows(1, 1);
  await save();
  expect(await savedRows()).toEqual([4, 5]);
  book.sheet.getFilter()?.remove();
  await save();
  expect(await savedRows()).toEqual([]);
});

test("edits can be undone after they were saved, and the next save writes the earlier content", async () => {
  book.sheet.getRange("A1").setValue(5);
  book.sheet.getRange("B1").setValue("over the formula");
  book.sheet.deleteRows(0, 1);
  await book.save();
  expect(await book.savedCells()).toEqual({});
  await book.runtime.api.undo();
  await book.runtime.api.undo();
  await book.save();
  expect(await book.savedCells()).toEqual({ A1: 5, B1: "=A1*2" });
  await book.runtime.api.redo();
  await book.save();
  expect(await book.savedCells()).toEqual({ A1: 5, B1: "over the formula" });
});

test("text that is typed while the file is being written is still unsaved", async () => {
  book.sheet.getRange("A2").setValue("before");
  const write = book.bridge.saveWorkbookHandoff;
  const bridge: WorkbookBridge = {
    ...book.bridge,
    saveWorkbookHandoff(request) {
      book.sheet.getRange("A3").setValue("meanwhile");
      return write(request);
    },
  };
  await saveWorkbook(book.saving, "save", bridge);
  expect(await book.savedCells()).toMatchObject({ A2: "before" });
  expect(book.pending()).toBe(1);
  await book.save();
  expect(await book.savedCells()).toMatchObject({ A2: "before", A3: "meanwhile" });
});

test("a save that can't wait for all results keeps the valid ones, and is followed by one with the others", async () => {
  const rows = `<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A1*2</f><v>2</v></c><c r="C1"><f>D1+7</f><v>7</v></c></row>`;
  const { runtime, state, sheet, save, host } = await openedView(smallWorkbook([{ rows }]), installFormulaEngine);
  const calculations = runtime.univer.__getInjector().get(FormulaCalculationSessionService);
  vi.spyOn(calculations, "waitForLatestApplied").mockRejectedValueOnce(new Error("It takes too long."));
  const resultsIn = async (at: number) => {
    const { cells } = windowOf(await openWorkbookBytes(host.saved[at] ?? BOOK, "a.xlsx"));
    return cells.map(({ value }) => value);
  };
  sheet.getRange("A1").setValue(5);
  expect(await save()).toBe(true);
  expect(await resultsIn(0)).toEqual([5, null, 7]);
  expect(computeSaveState(runtime, state).saveState.userDirty).toBe(true);
  await expect.poll(() => host.saved.length).toBe(2);
  expect(await resultsIn(1)).toEqual([5, 10, 7]);
  await expect.poll(() => computeSaveState(runtime, state).saveState.userDirty).toBe(false);
});

test("a new sheet can be edited and referred to after it was saved", async () => {
  const added = book.workbook.insertSheet("New");
  added.getRange("A1").setValue(1);
  await book.save();
  added.getRange("A2").setValue(2);
  book.workbook.insertSheet("Newer").getRange("A1").setValue({ f: "=New!A2" });
  await book.save();
  const last = await openWorkbookBytes(book.host.saved.at(-1) ?? BOOK, "a.xlsx");
  const idOf = (name: string) => last.file.sheets.find((sheet) => sheet.name === name)?.id;
  expect(cellsOf(last, idOf("New"))).toEqual({ A1: 1, A2: 2 });
  expect(cellsOf(last, idOf("Newer"))).toEqual({ A1: "=New!A2" });
});

test("a workbook without changes is only written if its file is missing", async () => {
  expect([await book.save(), await book.savedCells()]).toEqual([true, undefined]);
  const bridge = { ...book.bridge, hasLostFile: async () => true };
  expect([await saveWorkbook(book.saving, "save", bridge), await book.savedCells()]).toMatchObject([true, { A1: 1 }]);
});

test("a save that fails keeps the edits", async () => {
  book.sheet.getRange("A2").setValue("kept");
  const bridge: WorkbookBridge = {
    ...book.bridge,
    saveWorkbookHandoff: async () => {
      throw new Error("The disk is full.");
    },
  };
  expect(await saveWorkbook(book.saving, "save", bridge)).toBe(false);
  expect(book.messages).toEqual(["无法保存工作簿，更改仍保留在这里"]);
  expect(book.pending()).toBe(1);
  expect(await book.save()).toBe(true);
});

test("a failed save is explained in words, without its error code", async () => {
  book.sheet.getRange("A2").setValue("kept");
  const failWith = (saveWorkbookHandoff: WorkbookBridge["saveWorkbookHandoff"]) =>
    saveWorkbook(book.saving, "save", { ...book.bridge, saveWorkbookHandoff });
  await failWith(async ({ capture: { saveId } }) => ({
    status: "precommit-failed",
    saveId,
    code: "XLSX_CONDITIONAL_FORMAT",
  }));
  await failWith(async () => {
    throw new Error("RESIDENT_SAVE_REJECTED: the workbook is being closed");
  });
  expect(book.messages).toEqual([expect.stringContaining("条件格式"), "无法保存工作簿，更改仍保留在这里"]);
});

test("checking for unsaved changes doesn't read the edited cells", async () => {
  const stateNow = () => {
    const { saveState, userState } = computeSaveState(book.runtime, book.state);
    return [saveState.userDirty, digestOf(userState)];
  };
  const untouched = stateNow();
  book.sheet.getRange("A2").setValue("first");
  const first = stateNow();
  const cells = [...book.state.editJournal.cells.values()];
  const looks = cells.flatMap((edits) => [vi.spyOn(edits, "values"), vi.spyOn(edits, "entries")]);
  expect(stateNow()).toEqual(first);
  expect(looks.flatMap(({ mock }) => mock.calls)).toEqual([]);
  book.sheet.getRange("A2").setValue("second");
  const second = stateNow();
  expect(new Set([untouched, first, second].map(String)).size).toBe(3);
  await book.runtime.api.undo();
  await book.runtime.api.undo();
  expect([untouched[0], first[0], stateNow()]).toEqual([false, true, untouched]);
});

test("the host closes a changed workbook in the background", async () => {
  book.sheet.getRange("A2").setValue("unsaved");
  let handler: (request: ResidentCloseRequest) => void = () => {};
  let answered: (reply: ResidentCloseReply) => void = () => {};
  const source = await book.bridge.getSaveHandoffSource();
  answerResidentClose(book.view, {
    ...book.bridge,
    onResidentCloseRequest(given) {
      handler = given;
      return () => {};
    },
    reportResidentCloseReply: (reply) => answered(reply),
    saveWorkbookForResidentClose: ({ request }) => book.bridge.saveWorkbookHandoff(request),
    transferResidentSaveEdits: async () => {},
  });
  const attemptId = crypto.randomUUID();
  const ask = (phase: ResidentCloseRequest["phase"]) =>
    new Promise<ResidentCloseReply>((resolve) => {
      answered = resolve;
      handler({ protocolVersion: 1, attemptId, phase, source });
    });
  const prepared = await ask("prepare");
  expect(prepared).toMatchObject({ state: "dirty", receipt: null });
  expect(await ask("save")).toMatchObject({ state: "clean" });
  const { mutationRevision, userStateDigest } = prepared;
  expect(await ask("verify")).toMatchObject({
    state: "clean",
    mutationRevision,
    userStateDigest,
    receipt: { source, capture: { mutationRevision, userStateDigest } },
  });
  expect(await book.savedCells()).toMatchObject({ A2: "unsaved" });
  expect(await ask("release")).toMatchObject({ state: "released" });
  expect(book.pending()).toBe(0);
});

test("after a crash, only a few seconds of work are lost, even if people type without a pause", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const writeRecoveryCopy = vi.fn(async (_: WorkbookSaveRequest) => {});
  const copies = writeRecoveryCopies(book.view, { ...book.bridge, writeRecoveryCopy });
  const typeFor = async (text: string, ms: number) => {
    book.sheet.getRange("A2").setValue(text);
    copies.noteChange();
    await vi.advanceTimersByTimeAsync(ms);
  };
  await typeFor("paused", 3000);
  expect(writeRecoveryCopy.mock.lastCall?.[0].edits).toMatchObject([{ value: "paused" }]);
  for (let second = 0; second < 10; second++) {
    await typeFor(`second ${second}`, 1000);
    const [copied] = writeRecoveryCopy.mock.lastCall?.[0].edits ?? [];
    if (second >= 4) expect(Number(/\d+/.exec(String(copied?.value))?.[0])).toBeGreaterThanOrEqual(second - 4);
  }
  writeRecoveryCopy.mockClear();
  // After a slow copy, the next one is delayed longer, even if the person goes on typing.
  writeRecoveryCopy.mockImplementationOnce(async () => void vi.setSystemTime(Date.now() + 2000));
  for (let second = 0; writeRecoveryCopy.mock.calls.length === 0; second++) await typeFor(`slow ${second}`, 1000);
  for (let second = 0; second < 5; second++) await typeFor(`resting ${second}`, 1000);
  expect(writeRecoveryCopy).toHaveBeenCalledTimes(1);
  for (let second = 0; second < 4; second++) await typeFor(`rested ${second}`, 1000);
  expect(writeRecoveryCopy).toHaveBeenCalledTimes(2);
  copies.end();
});

test("recovery copies are also made during a long save", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const written: unknown[] = [];
  const writeRecoveryCopy = async ({ edits }: WorkbookSaveRequest) =>
    void written.push(edits.map(({ value }) => value));
  const copies = writeRecoveryCopies(book.view, { ...book.bridge, writeRecoveryCopy });
  const type = (address: string, text: string) => {
    book.sheet.getRange(address).setValue(text);
    copies.noteChange();
  };
  const [asked, chosen] = [deferred(), deferred()];
  const saveWorkbookHandoff: WorkbookBridge["saveWorkbookHandoff"] = async (request) => {
    asked.resolve();
    await chosen.promise;
    return book.bridge.saveWorkbookHandoff(request);
  };
  type("A2", "before");
  const saved = saveWorkbook(book.saving, "save", { ...book.bridge, saveWorkbookHandoff });
  await asked.promise;
  type("A3", "meanwhile");
  await vi.advanceTimersByTimeAsync(10_000);
  expect(written).toEqual([["before", "meanwhile"]]);
  chosen.resolve();
  expect(await saved).toBe(true);
  // The host deletes its recovery copy after a save, so the later changes are written again.
  await vi.advanceTimersByTimeAsync(5000);
  expect(written.slice(1)).toEqual([["meanwhile"]]);
  copies.end();
});

test("changes of rows and columns that later ones replace aren't sent", () => {
  const size = (start: number, end: number, value: number) =>
    ({ kind: "set-row-size", start, end, size: value }) as const;
  const bold = { kind: "set-col-style", start: 1, end: 1, style: { bold: true } } as const;
  const italic = { ...bold, style: { italic: true } } as const;
  const insert = { kind: "insert-rows", index: 0, count: 1 } as const;
  expect(compactStructuralOps([size(1, 1, 20), size(2, 2, 20), bold, size(3, 3, 20), bold, italic])).toEqual([
    size(1, 3, 20),
    bold,
    italic,
  ]);
  expect(compactStructuralOps([size(1, 4, 20), size(2, 2, 30), size(2, 2, 40)])).toEqual([
    size(1, 4, 20),
    size(2, 2, 40),
  ]);
  expect(compactStructuralOps([size(1, 1, 20), insert, size(1, 1, 30)])).toHaveLength(3);
});
