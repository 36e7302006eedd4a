import { Dimension } from "@univerjs/core";
import { MoveRangeCommand } from "@univerjs/sheets";
import { afterEach, expect, test, vi } from "vitest";
import { cellsOf, sheetXml } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { deleteMergesWithCells } from "./deleted-merges.ts";
import { keepMergesInPlace } from "./moved-merges.ts";

afterEach(() => vi.unstubAllGlobals());

const cell = (at: string) => `<c r="${at}" t="str"><v>${at}</v></c>`;
const row = (at: number, columns: string) =>
  `<row r="${at}">${Array.from(columns, (one) => cell(one + at)).join("")}</row>`;

/** A title over the list, a group's name beside three records, and a merged cell within one column. */
const ROWS = row(1, "A") + row(2, "ABCD") + row(3, "ABCD") + row(4, "BCD") + row(5, "BC") + row(6, "BCD");
const MERGES = ["A1:D1", "A3:A5", "D4:D5"];
const after = `<mergeCells>${MERGES.map((ref) => `<mergeCell ref="${ref}"/>`).join("")}</mergeCells>`;

test.each([
  ["a column under a title", "B1:B9", "F1:F9", MERGES, { A1: "A1", F2: "B2" }, ["B2", "F1"]],
  [
    "the title's first column",
    "A1:A9",
    "F1:F9",
    ["A1:D1", "D4:D5", "F3:F5"],
    { A1: "A1", F2: "A2", F3: "A3" },
    ["A2", "F1"],
  ],
  ["a row beside a group's name", "A3:D3", "A9:D9", MERGES, { A3: "A3", B9: "B3" }, ["B3", "A9"]],
  ["merged cells as a whole", "C4:D6", "F4:G6", ["A1:D1", "A3:A5", "G4:G5"], { G4: "D4", G6: "D6" }, ["D4", "D6"]],
  ["cells onto merged ones", "B2:B3", "D4:D5", ["A1:D1", "A3:A5"], { D4: "B2", D5: "B3" }, ["B2", "B3"]],
])(
  "moving %s keeps other merged cells, also after undo, redo and saving",
  async (...[, from, to, merged, filled, empty]) => {
    const { runtime, workbook, sheet, save } = await openLoaded(smallWorkbook([{ rows: ROWS, after }]));
    keepMergesInPlace(runtime);
    const saved = async () => {
      const file = await save();
      const refs = [...sheetXml(file).matchAll(/<mergeCell ref="([^"]+)/g)].map(([, ref]) => ref);
      return { merges: refs.sort(), cells: cellsOf(file) };
    };
    const before = await saved();
    const [fromRange, toRange] = [from, to].map((range) => sheet.getRange(range).getRange());
    await runtime.api.executeCommand(MoveRangeCommand.id, { fromRange, toRange });
    const moved = await saved();
    expect(moved).toMatchObject({ merges: merged, cells: filled });
    for (const place of empty) expect(moved.cells).not.toHaveProperty(place);
    await workbook.undo();
    expect(await saved()).toEqual(before);
    await workbook.redo();
    expect(await saved()).toEqual(moved);
  },
);

test("cells that are moved to another sheet stay merged", async () => {
  const { runtime, workbook, sheet } = await openLoaded(smallWorkbook([{ rows: ROWS, after }, {}]));
  keepMergesInPlace(runtime);
  const other = workbook.getSheets()[1];
  if (!other) throw new Error("no second sheet");
  workbook.setActiveSheet(other);
  const [fromRange, toRange] = ["A1:D1", "B2:E2"].map((range) => sheet.getRange(range).getRange());
  const [fromSubUnitId, toSubUnitId] = [sheet.getSheetId(), other.getSheetId()];
  const unitId = workbook.getId();
  const move = { fromRange, toRange, fromSubUnitId, toSubUnitId, fromUnitId: unitId, toUnitId: unitId };
  await runtime.api.executeCommand(MoveRangeCommand.id, move);
  const merged = () => [sheet, other].map((one) => one.getMergeData().map((range) => range.getA1Notation()));
  expect(merged()).toEqual([["A3:A5", "D4:D5"], ["B2:E2"]]);
  await workbook.undo();
  expect(merged()[1]).toEqual([]);
  expect(merged()[0]).toContain("A1:D1");
});

test.each([
  ["A1:D1", Dimension.ROWS, ["A2:A4", "D3:D4"]],
  ["D2:D5", Dimension.ROWS, ["A1:D1", "A3:A5"]],
  ["A3:C5", Dimension.COLUMNS, ["A1:D1", "A4:A5"]],
  ["A6:B6", Dimension.ROWS, MERGES],
])("deleting %s removes or moves merged cells, and undo restores them", async (cells, dimension, left) => {
  const { runtime, workbook, sheet, save } = await openLoaded(smallWorkbook([{ rows: ROWS, after }]));
  deleteMergesWithCells(runtime);
  const merged = async () =>
    [...sheetXml(await save()).matchAll(/<mergeCell ref="([^"]+)/g)].map(([, ref]) => ref).sort();
  sheet.getRange(cells).deleteCells(dimension);
  expect(await merged()).toEqual(left);
  await workbook.undo();
  expect(await merged()).toEqual(MERGES);
  await workbook.redo();
  expect(await merged()).toEqual(left);
});
