import { BooleanNumber, HorizontalAlign } from "@univerjs/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { pause } from "../../../shared/index.ts";
import { pack, parseArea, type WorkbookBridge, type WorkbookRangeRequest } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { recalculate } from "../../../xlsx-runtime/sidecar/recalculation/recalculate.ts";
import { mainXml, type SmallSheet, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { createHeadlessGrid } from "../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../grid/lease-record.ts";
import type { GridRuntime } from "../grid/runtime.ts";
import { CellEdits, cellKey, createEditJournal } from "../journal/index.ts";
import { readNumericRange, readRangeValues } from "../reading/range-values.ts";
import { readScreen } from "../reading/screen-read.ts";
import { buildSavePayload } from "../saving/payload.ts";
import { createLazyWorkbook, keepUnit, type LazyWorkbook } from "../view/lazy-workbook.ts";
import { isWorkbookBusy, runWorkbookTask } from "../view/tasks.ts";
import type { ViewContext } from "../view/view-context.ts";
import { adoptFirstWindow } from "./adoption.ts";
import { rememberSavedInputs, scheduleFormulaSync } from "./formula-sync.ts";
import { installWindow, type LoadTask, runSheetLoadTask } from "./visible-window.ts";
import { loadWholeWorkbook } from "./whole-workbook.ts";

const area = (address: string) => parseArea(address)!;

let runtime: GridRuntime;
let view: ViewContext;

beforeEach(() => {
  runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  view = { gridRef: { current: runtime }, lazyWorkbookRef: { current: undefined } };
});

afterEach(() => {
  runtime.univer.dispose();
  vi.unstubAllGlobals();
});

async function open(sheets: readonly SmallSheet[], formulaMode = true, book = {}): Promise<LazyWorkbook> {
  const opened = await openWorkbookBytes(smallWorkbook(sheets, book), "a.xlsx");
  const host: Pick<WorkbookBridge, "readWorkbookRange" | "readWorkbookRanges" | "recalcWorkbook"> = {
    recalcWorkbook: ({ sessionId: _, ...request }) => recalculate(opened, request),
    readWorkbookRange: async ({ sessionId: _, ...request }) => opened.readRange(request),
    readWorkbookRanges: async (requests) =>
      requests.map(({ sessionId: _, ...request }) => pack(opened.readRange(request))),
  };
  vi.stubGlobal("window", { workbookHost: host });
  const lazy = createLazyWorkbook(opened.file, formulaMode);
  view.lazyWorkbookRef.current = lazy;
  return lazy;
}

const numbers = (count: number, first = 1) =>
  Array.from(
    { length: count },
    (_, at) => `<row r="${at + first}"><c r="A${at + first}"><v>${at + first}</v></c></row>`,
  ).join("");

const valuesOf = (sheetId: string, ...addresses: readonly string[]) =>
  addresses.map((address) =>
    runtime.api.getActiveWorkbook()?.getSheetBySheetId(sheetId)?.getRange(address).getRawValue(),
  );

/** Runs `work` like a load task of the window. */
async function load(sheetId: string, work: (task: LoadTask) => Promise<unknown>): Promise<void> {
  const sheet = runtime.api.getActiveWorkbook()!.getSheetBySheetId(sheetId)!;
  await runSheetLoadTask(runtime, view.lazyWorkbookRef, sheet, work);
}

test("a workbook opens on its first visible sheet, with the first part of its cells", async () => {
  const lazy = await open([{ rows: numbers(3) }, { name: "Second", rows: numbers(200) }]);
  lazy.file = { ...lazy.file, sheets: lazy.file.sheets.map((sheet, at) => ({ ...sheet, hidden: at === 0 })) };
  expect(await adoptFirstWindow(view, lazy)).toMatchObject({ adopted: true, releasedPrevious: false });
  expect(runtime.api.getActiveWorkbook()?.getActiveSheet().getSheetName()).toBe("Second");
  expect(valuesOf("sheet-2", "A80", "A81")).toEqual([80, null]);
  await load("sheet-2", loadWholeWorkbook);
  expect(valuesOf("sheet-2", "A81", "A200")).toEqual([81, 200]);
  expect(lazy.flags.preloadComplete).toBe(true);
});

test("a stored zero isn't shown before a formula that needs calculation has its result", async () => {
  const formulas = ["<f>2*7</f>", "<f>[1]Rates!$A$1</f>", ""].map((f, at) => `<c r="${"ABC"[at]}1">${f}<v>0</v></c>`);
  const rows = `<row r="1">${formulas.join("")}</row>`;
  const lazy = await open([{ rows }], true, { after: '<calcPr fullCalcOnLoad="1"/>' });
  await adoptFirstWindow(view, lazy);
  expect(valuesOf("sheet-1", "A1", "B1", "C1")).toEqual([null, 0, 0]);
  await load("sheet-1", loadWholeWorkbook);
  await expect.poll(() => valuesOf("sheet-1", "A1")).toEqual([14]);
});

test("a cell's own format has priority over that of its column", async () => {
  const formats = `<fonts count="2"><font><sz val="10"/></font><font><u/><sz val="14"/></font></fonts><cellXfs count="3">
    <xf/><xf numFmtId="9" fontId="1"><alignment horizontal="center"/></xf><xf fontId="0"><alignment vertical="top"/></xf>
    </cellXfs>`;
  const styles = { kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", formats) };
  const before = '<cols><col min="1" max="1" width="9" style="1"/></cols>';
  const cells = ["", ' s="2"', ' s="1"'].map(
    (s, at) => `<row r="${at + 1}" ht="20" customHeight="1"><c r="A${at + 1}"${s}><v>5</v></c></row>`,
  );
  await adoptFirstWindow(view, await open([{ before, rows: cells.join("") }], true, { parts: [styles] }));
  const sheet = runtime.api.getActiveWorkbook()?.getActiveSheet().getSheet();
  const looks = [0, 1, 2, 3].map((row) => {
    const { n, ht, fs, ul } = sheet?.getComposedCellStyle(row, 0) ?? {};
    return [n?.pattern, ht, fs, ul?.s];
  });
  const inColumn = ["0%", HorizontalAlign.CENTER, 14, BooleanNumber.TRUE];
  const own = ["General", HorizontalAlign.UNSPECIFIED, 10, BooleanNumber.FALSE];
  expect(looks).toEqual([own, own, inColumn, inColumn]);
});

test("loading cells doesn't switch sheets", async () => {
  const lazy = await open([{ rows: numbers(3) }, { name: "Second", rows: numbers(3) }]);
  await adoptFirstWindow(view, lazy);
  const workbook = runtime.api.getActiveWorkbook()!;
  const shown = () => workbook.getActiveSheet().getSheetName();
  await load("sheet-1", loadWholeWorkbook);
  expect(shown()).toBe("Sheet1");
  workbook.setActiveSheet("sheet-2");
  await pause(100);
  expect(shown()).toBe("Second");
});

/** Simulates a save, after which the view reads from another session. */
function save(lazy: LazyWorkbook): void {
  const before = lazy.file;
  lazy.file = { ...before, sessionId: "next" };
  keepUnit(lazy.file, before);
}

test("if a workbook is saved while it is still being loaded, the rest is loaded from the new file", async () => {
  const lazy = await open([{ rows: numbers(30_000) }]);
  await adoptFirstWindow(view, lazy);
  const { workbookHost } = window;
  const sessions: string[] = [];
  vi.stubGlobal("window", {
    workbookHost: {
      ...workbookHost,
      async readWorkbookRanges(requests: readonly WorkbookRangeRequest[]) {
        sessions.push(requests[0]!.sessionId);
        if (sessions.length === 1) save(lazy);
        return workbookHost.readWorkbookRanges(requests);
      },
    },
  });
  await load("sheet-1", loadWholeWorkbook);
  expect(sessions).toEqual([expect.not.stringMatching("next"), "next"]);
  expect(valuesOf("sheet-1", "A81", "A30000")).toEqual([81, 30_000]);
});

test("cells that are read during a save come from the new file", async () => {
  const lazy = await open([{ rows: numbers(3) }]);
  const { workbookHost } = window;
  const sessions: string[] = [];
  vi.stubGlobal("window", {
    workbookHost: {
      ...workbookHost,
      async readWorkbookRange(request: WorkbookRangeRequest) {
        sessions.push(request.sessionId);
        save(lazy);
        return workbookHost.readWorkbookRange(request);
      },
    },
  });
  const read = await readScreen(lazy, "sheet-1", area("A1:A3"));
  expect(sessions).toEqual([expect.not.stringMatching("next"), "next"]);
  expect(read?.screen.cells.map(({ value }) => value)).toEqual([1, 2, 3]);
});

test("an interrupted open doesn't change the shown workbook", async () => {
  await adoptFirstWindow(view, await open([{ rows: numbers(1) }]));
  const shown = runtime.api.getActiveWorkbook()?.getId();
  const next = await open([{ rows: numbers(2) }]);
  const result = await adoptFirstWindow(view, next, async () => {
    expect(isWorkbookBusy(view)).toBe(true);
    next.lease.revision++;
  });
  expect(result).toEqual({ adopted: false, reason: "preempted", releasedPrevious: false });
  expect(runtime.api.getActiveWorkbook()?.getId()).toBe(shown);
  expect(isWorkbookBusy(view)).toBe(false);
});

test("showing another workbook waits for running tasks, and later tasks wait for it", async () => {
  const lazy = await open([{ rows: numbers(1) }]);
  const order: string[] = [];
  let finish = () => {};
  const running = runWorkbookTask(view, () => new Promise<void>((resolve) => (finish = resolve)));
  const adoption = adoptFirstWindow(view, lazy, async () => void order.push("install")).then(() =>
    order.push("installed"),
  );
  await new Promise((resolve) => setTimeout(resolve, 20));
  order.push("work ends");
  finish();
  await running;
  await expect.poll(() => isWorkbookBusy(view) || order.includes("installed")).toBe(true);
  await runWorkbookTask(view, () => void order.push("next"));
  await adoption;
  expect(order.slice(0, 2)).toEqual(["work ends", "install"]);
  expect(order).toContain("next");
});

test("only one window of a large sheet is loaded, with its frozen rows and edited cells", async () => {
  const freeze =
    '<sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" state="frozen"/></sheetView></sheetViews>';
  const lazy = await open([{ before: freeze, rows: numbers(500) }], false);
  await adoptFirstWindow(view, lazy);
  lazy.editJournal.cells.set(
    "sheet-1",
    new CellEdits([[cellKey(4, 0), { row: 4, column: 0, hasValue: true, value: "mine" }]]),
  );
  runtime.api.getActiveWorkbook()?.getActiveSheet().getRange("A5").setValue("mine");
  const window = async (address: string) =>
    load("sheet-1", (task) =>
      installWindow(runtime.api.getActiveWorkbook()!.getActiveSheet(), lazy.file.sheets[0]!, area(address), task),
    );
  await window("A400:A450");
  expect(valuesOf("sheet-1", "A1", "A3", "A5", "A420")).toEqual([1, null, "mine", 420]);
  await window("A1:A50");
  expect(valuesOf("sheet-1", "A3", "A5", "A420")).toEqual([3, "mine", null]);
});

test("cells and formulas are read correctly after rows were inserted and removed", async () => {
  const lazy = await open([{ rows: `${numbers(5)}<row r="6"><c r="A6"><f>SUM(A2:A5)</f><v>14</v></c></row>` }], false);
  lazy.editJournal.structuralOps.set("sheet-1", [
    { kind: "insert-rows", index: 3, count: 2 },
    { kind: "remove-rows", index: 0, count: 1 },
  ]);
  const read = await readScreen(lazy, "sheet-1", area("A1:A7"));
  expect(read?.screen.cells.map(({ row, value, formula }) => [row, formula ?? value])).toEqual([
    [0, 2],
    [1, 3],
    [4, 4],
    [5, 5],
    [6, "=SUM(A1:A6)"],
  ]);
});

test("in a large file, formulas that become visible after a save are calculated with the values typed before it", async () => {
  const rows = '<row r="1"><c r="A1"><v>5</v></c></row><row r="2"><c r="A2"><f>A1*2</f><v>2</v></c></row>';
  const lazy = await open([{ rows }], false);
  await adoptFirstWindow(view, lazy);
  const journal = createEditJournal();
  journal.cells.set("sheet-1", new CellEdits([[cellKey(0, 0), { row: 0, column: 0, hasValue: true, value: 5 }]]));
  rememberSavedInputs(lazy, journal);
  expect(valuesOf("sheet-1", "A2")).toEqual([2]);
  scheduleFormulaSync(runtime, view.lazyWorkbookRef);
  await expect.poll(() => valuesOf("sheet-1", "A2")).toEqual([10]);
});

test("the results of an array formula in a large file are computed and saved, also after its rows have moved", async () => {
  const rows = `<row r="1"><c r="A1"><f t="array" ref="A1:A3">C1:C3*2</f><v>2</v></c><c r="C1"><v>1</v></c></row>
    <row r="2"><c r="A2"><v>4</v></c><c r="C2"><v>2</v></c></row><row r="3"><c r="A3"><v>6</v></c><c r="C3"><v>3</v></c></row>`;
  const lazy = await open([{ rows }], false);
  await adoptFirstWindow(view, lazy);
  const typed = { row: 1, column: 2, hasValue: true, value: 50 };
  lazy.editJournal.cells.set("sheet-1", new CellEdits([[cellKey(1, 2), typed]]));
  scheduleFormulaSync(runtime, view.lazyWorkbookRef);
  await expect.poll(() => valuesOf("sheet-1", "A1", "A2", "A3")).toEqual([2, 100, 6]);
  const saved = () => buildSavePayload(runtime, lazy, { withResults: true }).formulaValues;
  expect(saved()).toEqual([{ sheetId: "sheet-1", row: 1, column: 0, value: 100 }]);
  lazy.editJournal.structuralOps.set("sheet-1", [{ kind: "insert-rows", index: 0, count: 2 }]);
  expect(saved()).toEqual([{ sheetId: "sheet-1", row: 3, column: 0, value: 100 }]);
  lazy.editJournal.cells.set(
    "sheet-1",
    new CellEdits([[cellKey(3, 0), { row: 3, column: 0, hasValue: true, value: 7 }]]),
  );
  expect(saved()).toEqual([]);
});

test("people are warned once if the formulas of a large file can't be updated with their edits", async () => {
  const rows = '<row r="1"><c r="A1"><v>5</v></c></row><row r="2"><c r="A2"><f>A1*2</f><v>10</v></c></row>';
  const lazy = await open([{ rows }], false);
  await adoptFirstWindow(view, lazy);
  lazy.editJournal.structuralOps.set("sheet-1", [{ kind: "insert-rows", index: 5, count: 1 }]);
  scheduleFormulaSync(runtime, view.lazyWorkbookRef);
  expect(lazy.recalc.hasWarned).toBeUndefined();
  lazy.editJournal.cells.set(
    "sheet-1",
    new CellEdits([[cellKey(0, 0), { row: 0, column: 0, hasValue: true, value: 6 }]]),
  );
  scheduleFormulaSync(runtime, view.lazyWorkbookRef);
  expect(lazy.recalc.hasWarned).toBe(true);
});

test("charts use the values of the file, and those that were edited since", async () => {
  const lazy = await open([{ rows: numbers(4) }], false);
  await adoptFirstWindow(view, lazy);
  lazy.editJournal.cells.set(
    "sheet-1",
    new CellEdits([[cellKey(1, 0), { row: 1, column: 0, hasValue: true, value: 20 }]]),
  );
  expect(await readRangeValues(lazy, runtime, "sheet-1", "$a$1:$a$5")).toEqual([[1], [20], [3], [4], [undefined]]);
  await expect(readRangeValues(lazy, runtime, "sheet-1", "A1:Z1000")).rejects.toThrow("2000");
  expect(await readNumericRange(lazy, "sheet-1", area("A1:A9"))).toEqual([1, 2, 3, 4]);
});

test("values of a sheet that the grid hasn't loaded yet are read from the file", async () => {
  const lazy = await open([{ rows: numbers(1) }, { rows: numbers(3) }]);
  await adoptFirstWindow(view, lazy);
  expect(await readRangeValues(lazy, runtime, "sheet-2", "A1:A3")).toEqual([[1], [2], [3]]);
});
