/** Loads a whole workbook file into a grid without a page. Formulas have the results that are stored in the file. */
import { CellValueType, type ICellData, type IWorksheetData, LocaleType, LogLevel, Univer } from "@univerjs/core";
import { FUniver } from "@univerjs/core/facade";
import { UniverFormulaEnginePlugin } from "@univerjs/engine-formula";
import { UniverSheetsPlugin } from "@univerjs/sheets";
import { CalculationMode, UniverSheetsFormulaPlugin } from "@univerjs/sheets-formula";
import { type CellScalar, MAX_RANGE_CELLS } from "../../../../shared/workbook/index.ts";
import type { OpenedWorkbook } from "../../../../xlsx-runtime/file/index.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import type { GridRuntime } from "../../grid/runtime.ts";
import { unitIdOf } from "../../view/lazy-workbook.ts";
import { FIXED_ARRAY } from "../engine/fixed-arrays.ts";
import "@univerjs/engine-formula/facade";
import "@univerjs/sheets/facade";
import "@univerjs/sheets-formula/facade";

interface FileFormula {
  readonly sheetId: string;
  readonly row: number;
  readonly column: number;
  readonly formula: string;
  readonly cached: CellScalar;
}

export function createGrid(): GridRuntime {
  const univer = new Univer({
    locale: LocaleType.EN_US,
    locales: { [LocaleType.EN_US]: {} },
    logLevel: LogLevel.ERROR,
  });
  univer.registerPlugin(UniverFormulaEnginePlugin);
  univer.registerPlugin(UniverSheetsPlugin);
  univer.registerPlugin(UniverSheetsFormulaPlugin, { initialFormulaComputing: CalculationMode.NO_CALCULATION });
  return { univer, api: FUniver.newAPI(univer), lease: createLeaseRecord() };
}

export function cellOf(value: CellScalar, formula?: string): ICellData {
  const content: ICellData =
    typeof value === "boolean"
      ? { v: value ? 1 : 0, t: CellValueType.BOOLEAN }
      : value === null
        ? {}
        : { v: value, t: typeof value === "number" ? CellValueType.NUMBER : CellValueType.STRING };
  return formula ? { ...content, f: formula } : content;
}

export function gridDataOf(opened: OpenedWorkbook) {
  const formulas: FileFormula[] = [];
  const sheets: Record<string, Partial<IWorksheetData>> = {};
  for (const sheet of opened.file.sheets) {
    const cellData: Record<number, Record<number, ICellData>> = {};
    const height = Math.max(1, Math.floor(MAX_RANGE_CELLS / sheet.columnCount));
    for (let startRow = 0; startRow < sheet.rowCount; startRow += height) {
      const range = { startRow, endRow: startRow + height - 1, startColumn: 0, endColumn: sheet.columnCount - 1 };
      for (const cell of opened.readRange({ sheetId: sheet.id, range }).cells) {
        const { row, column, value, formula, arrayRef, isFixedArray } = cell;
        cellData[row] ??= {};
        cellData[row][column] = {
          ...cellOf(value, formula),
          ...(arrayRef && { ref: arrayRef }),
          ...(isFixedArray && FIXED_ARRAY),
        };
        if (formula) formulas.push({ sheetId: sheet.id, row, column, formula, cached: value });
      }
    }
    sheets[sheet.id] = {
      id: sheet.id,
      name: sheet.name,
      rowCount: sheet.rowCount,
      columnCount: sheet.columnCount,
      cellData,
    };
  }
  return {
    formulas,
    data: {
      id: unitIdOf(opened.file),
      name: opened.file.name,
      sheetOrder: opened.file.sheets.map(({ id }) => id),
      sheets,
    },
  };
}
