import { describe, expect, test } from "vitest";
import type { WorkbookFile, WorksheetMetadata } from "../../../shared/workbook/index.ts";
import { CellEdits } from "./cell-edits.ts";
import { mergeCellJson } from "./cells/merge-cell.ts";
import { mergeChartEdit, mergeVisualEdit } from "./drawings.ts";
import { cellKey, createEditJournal, type EditJournal, type JournalCell } from "./edit-journal.ts";
import { appendStructuralOps } from "./moving/structural-ops.ts";
import { countPendingEdits, journalCellEdits } from "./pending-edits.ts";
import { buildSheetOps, recordSheetAdded } from "./sheets.ts";
import { effectiveSparklineGroups } from "./sparklines.ts";

const value = (
  row: number,
  column: number,
  content: string | number,
  more: Partial<JournalCell> = {},
): JournalCell => ({
  row,
  column,
  hasValue: true,
  value: content,
  ...more,
});

function put(journal: EditJournal, sheetId: string, ...cells: JournalCell[]): void {
  journal.cells.set(sheetId, new CellEdits(cells.map((cell) => [cellKey(cell.row, cell.column), cell])));
}

describe("sheets", () => {
  test("an object that was added and removed again isn't recorded", () => {
    const journal = createEditJournal();
    recordSheetAdded(journal, "new", "New");
    put(journal, "new", value(0, 0, 1));
    expect(countPendingEdits(journal)).toBe(2);
    journal.sheets.removed.set("new", undefined);
    expect(buildSheetOps(journal)).toEqual([]);
    expect([countPendingEdits(journal), [...journalCellEdits(journal)]]).toEqual([0, []]);
    recordSheetAdded(journal, "new", "Other name");
    expect(buildSheetOps(journal)).toEqual([{ kind: "add-sheet", sheetId: "new", name: "New" }]);
  });

  test("a copy of a copied sheet is based on the sheet of the file, with the edits of both", () => {
    const journal = createEditJournal();
    put(journal, "a", value(20, 0, "x"));
    journal.pageSetup.set("a", { showGridlines: false });
    recordSheetAdded(journal, "b", "B", "a");
    recordSheetAdded(journal, "c", "C", "b");
    expect(buildSheetOps(journal)).toMatchObject([{ sourceSheetId: "a" }, { sheetId: "c", sourceSheetId: "a" }]);
    expect(journal.cells.get("c")?.get(cellKey(20, 0))).toMatchObject({ value: "x" });
    expect(journal.pageSetup.get("c")).toEqual({ showGridlines: false });
  });
});

test("later changes of a chart or a drawing are merged with earlier ones", () => {
  const journal = createEditJournal();
  const path = "xl/charts/chart1.xml";
  mergeChartEdit(journal, path, { seriesColors: { 0: "#111111", 1: "#222222" }, pointColors: { 0: { 1: "#333333" } } });
  mergeChartEdit(journal, path, { title: "T", seriesColors: { 1: "#444444" }, pointColors: { 0: { 2: "#555555" } } });
  expect(journal.chartEdits.get(path)).toEqual({
    title: "T",
    seriesColors: { 0: "#111111", 1: "#444444" },
    pointColors: { 0: { 1: "#333333", 2: "#555555" } },
  });
  const seriesSet = [{ name: "S", values: [1] }];
  mergeChartEdit(journal, path, { seriesSet });
  expect(journal.chartEdits.get(path)).toEqual({ title: "T", seriesSet });
  mergeChartEdit(journal, path, { series: [{ index: 0, values: [1, 2] }], seriesColors: { 0: "#666666" } });
  expect(journal.chartEdits.get(path)).toEqual({
    title: "T",
    seriesSet: [{ name: "S", values: [1, 2], color: "#666666" }],
  });

  const visual = { id: "v", sheetId: "s", drawingPath: "xl/drawings/drawing1.xml", drawingIndex: 2 };
  mergeVisualEdit(journal, visual, { remove: true });
  mergeVisualEdit(journal, visual, { frameSize: { width: 1, height: 2 } });
  expect(journal.visualEdits.get("v")).toMatchObject({ remove: true, frameSize: { width: 1 } });
  mergeVisualEdit(journal, visual, { remove: false });
  expect(journal.visualEdits.get("v")).not.toHaveProperty("remove");
  expect(mergeVisualEdit(journal, { id: "added", sheetId: "s" }, { remove: true })).toBe(false);
});

describe("one cell", () => {
  const merge = (...changes: unknown[]) =>
    changes.reduce<JournalCell | undefined>((cell, change) => mergeCellJson(cell, 3, 4, change), undefined);

  test.each([
    ["cleared and typed into", [{ s: { bl: 1 } }, null, { v: "new" }], { value: "new", styleReset: true }],
    ["a formula without its sign", [{ f: "A1+1" }], { formula: "=A1+1", value: null }],
    ["the formula's result", [{ f: "=A1" }, { v: 12, t: 2 }], { formula: "=A1", value: null }],
    ["a constant over a formula", [{ f: "=A1" }, { v: 12, f: null }], { value: 12 }],
    [
      "a format that is combined with another",
      [{ s: { bl: 1 } }, { s: { it: 1 } }],
      { style: { bold: true, italic: true } },
    ],
    [
      "what is no value, beside a format",
      [{ v: Number.NaN, s: { bl: 0 } }],
      { hasValue: false, style: { bold: false } },
    ],
  ])("%s", (_, changes, expected) => {
    expect(merge(...changes)).toMatchObject(expected);
  });

  test("text with several formats is recorded as rich text, and text with a single one as plain text", () => {
    const document = (textRuns: unknown[]) => ({ p: { body: { dataStream: "Hello\r\n", textRuns } } });
    expect(merge(document([{ st: 1, ed: 3, ts: { bl: 1, cl: { rgb: "rgb(255,0,0)" } } }]))).toMatchObject({
      value: "Hello",
      rich: [{ text: "H", bold: false }, { text: "el", bold: true, color: "#FF0000" }, { text: "lo" }],
    });
    expect(merge(document([{ st: 0, ed: 5, ts: {} }]))).toEqual(value(3, 4, "Hello"));
  });
});

const sheetOf = (id: string, name: string, more: Partial<WorksheetMetadata> = {}) => ({
  id,
  name,
  sparklines: [],
  ...more,
});
const workbookOf = (...sheets: ReturnType<typeof sheetOf>[]) => ({
  file: { sheets } as unknown as WorkbookFile,
  editJournal: createEditJournal(),
});

test("all objects stay on their cells when rows are inserted or removed, and undo restores them", () => {
  const workbook = workbookOf(sheetOf("s", "Data"), sheetOf("t", "Other"));
  const journal = workbook.editJournal;
  put(journal, "s", value(1, 0, "above"), value(5, 0, "below"), value(3, 0, "lost"));
  put(journal, "t", value(0, 0, "", { formula: "=Data!A6+A6" }), value(1, 0, "", { formula: "=Data!A4" }));
  journal.hyperlinks.set("s", new Map([[cellKey(5, 0), "https://a.example"]]));
  journal.hyperlinks.set("t", new Map([[cellKey(5, 0), "#Data!A6"]]));
  journal.pageSetup.set("s", { rowBreaks: [2, 8], printArea: "A1:C9" });
  const removal = appendStructuralOps(workbook, "s", [{ kind: "remove-rows", index: 3, count: 2 }]);
  expect([...(journal.cells.get("s")?.keys() ?? [])]).toEqual([cellKey(1, 0), cellKey(3, 0)]);
  expect(journal.cells.get("t")?.get(cellKey(0, 0))?.formula).toBe("=Data!A4+A6");
  expect(journal.hyperlinks.get("s")).toEqual(new Map([[cellKey(3, 0), "https://a.example"]]));
  expect(journal.hyperlinks.get("t")).toEqual(new Map([[cellKey(5, 0), "#Data!A4"]]));
  expect(journal.pageSetup.get("s")).toEqual({ rowBreaks: [2, 6], printArea: "A1:C7" });
  // This setting has no undo step, so undoing the removal must not change it.
  journal.pageSetup.set("s", { ...journal.pageSetup.get("s"), rowBreaks: [4] });
  removal.undo();
  expect(journal.cells.get("s")?.get(cellKey(3, 0))?.value).toBe("lost");
  expect(journal.cells.get("t")?.get(cellKey(0, 0))?.formula).toBe("=Data!A6+A6");
  expect(journal.pageSetup.get("s")).toMatchObject({ rowBreaks: [6] });
  expect(journal.structuralOps.size).toBe(0);
  removal.redo();
  removal.undo();
  // The formula reads rows that were removed and restored.
  expect(journal.cells.get("t")?.get(cellKey(1, 0))?.formula).toBe("=Data!A4");
});

test("changed and removed sparklines replace those of the file", () => {
  const line = (cell: string) => ({ cell, sourceRef: "Data!A1:C1" });
  const workbook = workbookOf(
    sheetOf("s", "Data", {
      sparklines: [
        { type: "line", cells: [line("D1"), line("D2")] },
        { type: "column", cells: [line("E1")] },
      ],
    }),
  );
  const change = { sheetId: "s", type: "stacked" } as const;
  workbook.editJournal.sparklineAdds.push(
    { ...change, id: "x", operation: "remove", cells: [line("E1")] },
    { ...change, id: "y", groupId: "file:s:0", operation: "replace", cells: [line("D2")] },
    { ...change, id: "z", cells: [line("F1")] },
  );
  const groups = effectiveSparklineGroups(workbook, "s");
  expect(groups.map(({ id, type, cells }) => [id, type, cells.map(({ cell }) => cell).join()])).toEqual([
    ["file:s:0", "line", "D1"],
    ["file:s:0", "stacked", "D2"],
    ["z", "stacked", "F1"],
  ]);
});
