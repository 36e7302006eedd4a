/**
 * Cells that go from one workbook to another by the system's clipboard, which otherwise has only what they show. Each
 * carries its value, its number format and its formula in an attribute of the copied table.
 */
import { CellValueType, type ICellData, type Worksheet } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import type { ISheetClipboardHook } from "@univerjs/sheets-ui";
import { z } from "zod";
import { orElse } from "../../../../shared/index.ts";
import { areaAddress, type CellScalar, parseArea } from "../../../../shared/workbook/index.ts";
import { type CarriedFormula, DAYS_FROM_1900, showsDays } from "../../../../xlsx-runtime/formulas/index.ts";
import { formulasForOthers } from "../../formulas/index.ts";
import { type GridRuntime, gridValue, hasContent, resultsBeside } from "../../grid/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { filteredOutRows } from "./filtered-rows.ts";

const ATTRIBUTE = "data-cell";

/**
 * Its column in the table, where merged cells leave gaps. Days count from 1900, wherever the cell comes from. A formula
 * comes with the address of all that was copied.
 */
const carried = z.tuple([
  z.int().min(0),
  z.union([z.string(), z.number(), z.boolean()]),
  z.string(),
  z.string().optional(),
  z.string().optional(),
]);

/** What a number of days in the workbook lacks to count from 1900. */
export const daysBefore = (format: string, date1904: boolean) => (date1904 && showsDays(format) ? DAYS_FROM_1900 : 0);

export function contentOf({ v, t }: ICellData): CellScalar {
  if (v === undefined || v === null) return null;
  return t === CellValueType.BOOLEAN ? Boolean(v) : v;
}

/** The part of a copy that writes them. */
export function carryCells(runtime: GridRuntime, { lazyWorkbookRef }: ViewContext): ISheetClipboardHook {
  const injector = runtime.univer.__getInjector();
  const formulas = injector.get(FormulaDataModel);
  let sheet: Worksheet | undefined;
  let firstColumn = 0;
  /** Absent where a filter has parted the rows that formulas may read. */
  let copied: string | undefined;
  let forOthers: ReturnType<typeof formulasForOthers> | undefined;
  function formulaOf(row: number, column: number): string[] {
    const formula = sheet && formulas.getFormulaStringByCell(row, column, sheet.getSheetId(), sheet.getUnitId());
    const text = formula && copied && forOthers?.(formula, row, column);
    return text ? [text, copied ?? ""] : [];
  }
  return {
    id: "quorvel-carried-cells",
    onBeforeCopy(unitId, subUnitId, range) {
      sheet = worksheetAt(runtime, unitId, subUnitId);
      firstColumn = range.startColumn;
      const isParted = filteredOutRows(runtime, unitId, subUnitId, range).length > 0;
      copied = isParted ? undefined : areaAddress(range);
      forOthers = sheet && formulasForOthers(runtime, sheet, lazyWorkbookRef.current ?? undefined);
    },
    onCopyCellStyle(row, column) {
      const own = sheet?.getCellRaw(row, column);
      const cell = sheet && !hasContent(own) ? resultsBeside(injector, sheet)[row]?.[column] : own;
      const value = cell && !cell.p ? contentOf(cell) : null;
      if (!sheet || value === null) return null;
      const format = sheet.getComposedCellStyle(row, column).n?.pattern ?? "General";
      const date1904 = lazyWorkbookRef.current?.file.date1904 === true;
      const days = typeof value === "number" ? value + daysBefore(format, date1904) : value;
      const text = JSON.stringify([column - firstColumn, days, format, ...formulaOf(row, column)]);
      return { [ATTRIBUTE]: text.replace(/[&"<>]/g, (one) => `&#${one.charCodeAt(0)};`) };
    },
    onAfterCopy() {
      sheet = undefined;
    },
  };
}

interface CarriedCell {
  readonly row: number;
  readonly column: number;
  readonly cell: ICellData;
  readonly format: string;
  readonly formula?: CarriedFormula;
}

export function readCarriedCells(html: string, date1904: boolean): CarriedCell[] {
  if (!html.includes(ATTRIBUTE)) return [];
  const table = new DOMParser().parseFromString(html, "text/html").querySelector("table");
  return [...(table?.rows ?? [])].flatMap((line, row) =>
    [...line.cells].flatMap((one) => {
      const read = carried.safeParse(orElse(() => JSON.parse(one.getAttribute(ATTRIBUTE) ?? ""), undefined)).data;
      if (!read) return [];
      const [column, value, format, text, address = ""] = read;
      const cell = gridValue(typeof value === "number" ? value - daysBefore(format, date1904) : value);
      const copied = parseArea(address);
      const place = copied && { row: copied.startRow + row, column: copied.startColumn + column, copied };
      return [{ row, column, cell, format, ...(text && place && { formula: { text, ...place } }) }];
    }),
  );
}
