import type { ICellData } from "@univerjs/core";
import { AUTO_FILL_APPLY_TYPE, AutoFillCommand } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { area } from "../../../../xlsx-runtime/testing/saves.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { inReverse, installWholeCells } from "../../grid/index.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { installFilledCells } from "../editing/filled-cells.ts";
import { installLongFill } from "./fill.ts";

const BOLD = { bl: 1 };
const DAY = { n: { pattern: "yyyy/m/d" } };

/** The columns of the source: numbers, words with a number, dates, formulas, words among numbers, and empty cells. */
const SOURCE: ICellData[][] = [
  [{ v: 10, s: BOLD }, { v: "第1批" }, { v: 45_688, s: DAY }, { f: "=A1*$A$2" }, { v: "甲" }, {}],
  [{ v: 15 }, { v: "第3批" }, { v: 45_716, s: DAY }, { f: "=SUM(A$1:A2)" }, { v: 3 }, { v: 7 }],
];

test.each([
  ["both rows automatically", "A1:F2", undefined],
  ["one row automatically", "A1:F1", undefined],
  ["series", "A1:F2", AUTO_FILL_APPLY_TYPE.SERIES],
  ["copies", "A1:F2", AUTO_FILL_APPLY_TYPE.COPY],
  ["only formats", "A1:F2", AUTO_FILL_APPLY_TYPE.ONLY_FORMAT],
  ["without formats", "A1:F2", AUTO_FILL_APPLY_TYPE.NO_FORMAT],
])("filling a long list has the same result as for a short one: %s", async (_, source, applyType) => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const rowCount = 4000;
  const sheets = Object.fromEntries(["short", "long"].map((id) => [id, { id, name: id, rowCount, columnCount: 9 }]));
  const workbook = runtime.api.createWorkbook({ id: "a", sheetOrder: ["short", "long"], sheets });
  const view = { gridRef: { current: runtime }, lazyWorkbookRef: { current: undefined } };
  const dispose = inReverse([
    installWholeCells(),
    installFilledCells(runtime, view.lazyWorkbookRef),
    installLongFill(runtime, view),
  ]);
  const filled = async (sheetId: string, endRow: number) => {
    const sheet = workbook.getSheetBySheetId(sheetId);
    sheet?.getRange("A1:F2").setValues(SOURCE);
    sheet?.getRange("A5:F5").setValues([[1, 2, 3, 4, 5, 6].map((v) => ({ v, s: { it: 1 } }))]);
    const sourceRange = area(source);
    await runtime.api.executeCommand(AutoFillCommand.id, {
      unitId: "a",
      subUnitId: sheetId,
      sourceRange,
      targetRange: { ...sourceRange, endRow },
      ...(applyType && { applyType }),
    });
    const rows = Array.from({ length: 10 }, (_, row) => row);
    return rows.map((row) =>
      rows.slice(0, 6).map((column) => {
        const range = sheet?.getRange(row, column);
        const { bl, it, n } = range?.getCellStyleData() ?? {};
        return [range?.getFormula() || (range?.getCellData()?.v ?? ""), bl ?? 0, it ?? 0, n?.pattern];
      }),
    );
  };
  expect(await filled("long", 3600)).toEqual(await filled("short", 9));
  dispose();
  runtime.univer.dispose();
});
