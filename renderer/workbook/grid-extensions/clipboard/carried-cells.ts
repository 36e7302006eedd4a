/**
 * Copies cells to other workbooks through the system's clipboard. The copied HTML table only has the displayed texts,
 * so an attribute of each table cell carries its value, number format and formula. Another one carries diagonal
 * borders, which HTML can't express.
 */
import { BorderStyleTypes, CellValueType, type IBorderData, type ICellData, type Worksheet } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import type { ISheetClipboardHook } from "@univerjs/sheets-ui";
import { z } from "zod";
import { parsedJson } from "../../../../shared/index.ts";
import { areaAddress, type CellScalar, parseArea } from "../../../../shared/workbook/index.ts";
import { type CarriedFormula, DAYS_FROM_1900, showsDays } from "../../../../xlsx-runtime/formulas/index.ts";
import { formulasForOthers } from "../../formulas/index.ts";
import { type GridRuntime, gridValue, hasContent, spilledResults } from "../../grid/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { filteredOutRows } from "./filtered-rows.ts";

const ATTRIBUTE = "data-cell";
const DIAGONALS = "data-diagonals";

/**
 * A cell in the attribute. Its column is given because merged cells leave gaps. Dates count from 1900 in all workbooks.
 * A formula comes with the address of the whole copied area.
 */
const carried = z.tuple([
  z.int().min(0),
  z.union([z.string(), z.number(), z.boolean()]),
  z.string(),
  z.string().optional(),
  z.string().optional(),
]);

const line = z.object({ s: z.int().min(0).max(BorderStyleTypes.THICK), cl: z.object({ rgb: z.string() }) }).optional();
const carriedDiagonals = z.tuple([z.int().min(0), z.object({ tl_br: line, bl_tr: line })]);

const attributeOf = (content: unknown) =>
  JSON.stringify(content).replace(/[&"<>]/g, (one) => `&#${one.charCodeAt(0)};`);

/** The number of days to add to a date of the workbook so that it counts from 1900. */
export const daysBefore = (format: string, date1904: boolean) => (date1904 && showsDays(format) ? DAYS_FROM_1900 : 0);

export function contentOf({ v, t }: ICellData): CellScalar {
  if (v === undefined || v === null) return null;
  return t === CellValueType.BOOLEAN ? Boolean(v) : v;
}

/** Writes the attributes when cells are copied. */
export function carryCells(runtime: GridRuntime, { lazyWorkbookRef }: ViewContext): ISheetClipboardHook {
  const injector = runtime.univer.__getInjector();
  const formulas = injector.get(FormulaDataModel);
  let sheet: Worksheet | undefined;
  let firstColumn = 0;
  /** The copied area. Undefined if a filter hides rows within it, since formulas would then read other rows. */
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
      const hasHiddenRows = filteredOutRows(runtime, unitId, subUnitId, range).length > 0;
      copied = hasHiddenRows ? undefined : areaAddress(range);
      forOthers = sheet && formulasForOthers(runtime, sheet, lazyWorkbookRef.current ?? undefined);
    },
    onCopyCellStyle(row, column) {
      if (!sheet) return null;
      const style = sheet.getComposedCellStyle(row, column);
      const { tl_br, bl_tr } = style.bd ?? {};
      const diagonals = (tl_br || bl_tr) && {
        [DIAGONALS]: attributeOf([column - firstColumn, { tl_br: tl_br ?? undefined, bl_tr: bl_tr ?? undefined }]),
      };
      const own = sheet.getCellRaw(row, column);
      const cell = !hasContent(own) ? spilledResults(injector, sheet)[row]?.[column] : own;
      const value = cell && !cell.p ? contentOf(cell) : null;
      if (value === null) return diagonals || null;
      const format = style.n?.pattern ?? "General";
      const date1904 = lazyWorkbookRef.current?.file.date1904 === true;
      const days = typeof value === "number" ? value + daysBefore(format, date1904) : value;
      return {
        [ATTRIBUTE]: attributeOf([column - firstColumn, days, format, ...formulaOf(row, column)]),
        ...diagonals,
      };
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

/** Reads one of these attributes from all cells of a copied table. */
function readAttribute<Content>(html: string, name: string, schema: z.ZodType<Content>): [row: number, Content][] {
  if (!html.includes(name)) return [];
  const table = new DOMParser().parseFromString(html, "text/html").querySelector("table");
  return [...(table?.rows ?? [])].flatMap((line, row) =>
    [...line.cells].flatMap((cell): [number, Content][] => {
      const read = schema.safeParse(parsedJson(cell.getAttribute(name) ?? ""));
      return read.success ? [[row, read.data]] : [];
    }),
  );
}

export function readCarriedCells(html: string, date1904: boolean): CarriedCell[] {
  return readAttribute(html, ATTRIBUTE, carried).map(([row, [column, value, format, text, address = ""]]) => {
    const cell = gridValue(typeof value === "number" ? value - daysBefore(format, date1904) : value);
    const copied = parseArea(address);
    const place = copied && { row: copied.startRow + row, column: copied.startColumn + column, copied };
    return { row, column, cell, format, ...(text && place && { formula: { text, ...place } }) };
  });
}

interface CarriedDiagonals {
  readonly row: number;
  readonly column: number;
  readonly borders: IBorderData;
}

export const readCarriedDiagonals = (html: string): CarriedDiagonals[] =>
  readAttribute(html, DIAGONALS, carriedDiagonals).map(([row, [column, borders]]) => ({ row, column, borders }));
