/**
 * A new record right below a list takes over the formulas and formats that the last records share. Otherwise, its tax
 * or balance would be missing, also in the totals, and it would look different from the other records.
 */
import { type ICellData, type IStyleData, ObjectMatrix } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate } from "../../../../shared/index.ts";
import { areaContains, type CellArea, cellArea } from "../../../../shared/workbook/index.ts";
import { copiesBelow, readFormulaReferences, sheetNameMatches } from "../../../../xlsx-runtime/formulas/index.ts";
import {
  areLikeRecords,
  cellsInRow,
  kindAt,
  type LastRecords,
  namesTotals,
  recordsRightAbove,
  sharedFormat,
  sharedFormulas,
  tablesOf,
} from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, hasContent, MANY_FILLED } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { formatTakenOver } from "./record-formats.ts";
import { rulesTakenOver } from "./record-rules.ts";
import {
  contentAt,
  followWriting,
  joinStep,
  type WritingStep,
  type WrittenLines,
  writeAlong,
  writtenLines,
} from "./writing-steps.ts";

type Formulas = ReadonlyMap<number, string>;

/** The columns that a formula reads in its own row. */
function columnsRead(sheet: FWorksheet, row: number, formula: string): readonly CellArea[] {
  return readFormulaReferences(formula).flatMap(({ qualifier, area }) => {
    const isHere = qualifier === undefined || sheetNameMatches(qualifier, sheet.getSheetName());
    return isHere && area.endRow === row ? area : [];
  });
}

/** How many records above are checked for a formula whose inputs are empty there. */
const RECORDS_ASKED = 200;

/**
 * Tells whether some records have the formula although its inputs are empty there. In a ledger, for example, records of
 * credits also have a formula that reads the debits.
 */
function standsByItself(sheet: FWorksheet, records: LastRecords, column: number, read: readonly CellArea[]): boolean {
  const [last = 0] = records.rows;
  for (let row = last; row >= Math.max(0, last - RECORDS_ASKED); row--) {
    const cells = cellsInRow(sheet, row);
    const isEmpty = ({ startColumn, endColumn }: CellArea) =>
      !Object.keys(cells).some((at) => Number(at) >= startColumn && Number(at) <= endColumn && hasContent(cells[+at]));
    if ((cells[column]?.f || cells[column]?.si) && read.every(isEmpty)) return true;
  }
  return false;
}

interface Entered {
  readonly entered: readonly number[];
  readonly hasFigure: boolean;
}

/**
 * The columns whose formulas read the entered values, directly or through each other. A formula that reads nothing in
 * its row, such as a running number, is only filled in if a number or date was entered: a text alone may be a note
 * below the list.
 */
function columnsFor(
  sheet: FWorksheet,
  row: number,
  { entered, hasFigure }: Entered,
  formulas: Formulas,
  records: LastRecords,
): readonly number[] {
  const carried = new Set<number>();
  const filled = new Set(entered);
  const waiting = [...formulas].map(([column, formula]) => ({ column, read: columnsRead(sheet, row, formula) }));
  const readsFilled = ({ startColumn, endColumn }: CellArea) =>
    [...filled].some((column) => column >= startColumn && column <= endColumn);
  for (let before = 0; before < filled.size; ) {
    before = filled.size;
    for (const { column, read } of waiting)
      if (
        !carried.has(column) &&
        (read.some(readsFilled) || (hasFigure && standsByItself(sheet, records, column, read)))
      ) {
        carried.add(column);
        filled.add(column);
      }
  }
  return [...carried];
}

/** The formulas and formats that the records above new ones have in common. */
interface ListAbove {
  readonly records: LastRecords;
  /** The shared formulas by column. Each function returns the formula for a distance from the first new record. */
  readonly formulas: ReadonlyMap<number, (rows: number) => string>;
  formatOf(column: number): IStyleData;
}

function listAbove(sheet: FWorksheet, row: number, columns: readonly number[]): ListAbove | undefined {
  let records: LastRecords | undefined;
  for (const column of columns) records ??= recordsRightAbove(sheet, row, column);
  if (!records) return undefined;
  const { rows } = records;
  const formats = new Map<number, IStyleData>();
  return {
    records,
    formulas: new Map([...sharedFormulas(sheet, rows, row)].map(([column, text]) => [column, copiesBelow(text)])),
    formatOf: (column) => getOrCreate(formats, column, () => sharedFormat(sheet, rows, column)),
  };
}

function hasMoreCells(written: WrittenLines, max: number): boolean {
  let count = 0;
  for (const lines of written.values())
    for (const line of lines) {
      count += Object.keys(line).length;
      if (count > max) return true;
    }
  return false;
}

/** The cells that a step writes. */
function cellsOf({ step, sheet, state }: WritingStep) {
  const model = sheet.getSheet();
  const written = writtenLines(step.redoMutations, sheet.getSheetId());
  const before = writtenLines(step.undoMutations, sheet.getSheetId());
  // Tables are left out, as they fill their calculated columns themselves.
  const tables = (state ? tablesOf(state) : []).filter(({ sheetName }) => sheetName === sheet.getSheetName());
  const isInTable = (row: number, column: number) => tables.some(({ area }) => areaContains(area, row, column));
  return {
    rows: [...written.keys()].sort((one, other) => one - other),
    areMany: hasMoreCells(written, MANY_FILLED),
    /** The columns of a row in which an empty cell was filled. */
    enteredIn(row: number): number[] {
      const columns = new Set<number>();
      // A step may only have changed the formats of a whole list. Then none of its cells has new content.
      for (const line of written.get(row) ?? [])
        for (const at in line) {
          const column = Number(at);
          const isNew = hasContent(line[column]) && !contentAt(before, row, column);
          if (isNew && !isInTable(row, column) && !isInTable(row - 1, column)) columns.add(column);
        }
      return [...columns];
    },
    /** The columns with content in any of the adjacent written rows from `first` on. */
    filledFrom(first: number): number[] {
      const columns = new Set<number>();
      for (let row = first; written.has(row); row++)
        for (const line of written.get(row) ?? [])
          for (const column in line) if (hasContent(line[column])) columns.add(Number(column));
      return [...columns];
    },
    /** Whether a formula may be filled into the cell. */
    isFree: (row: number, column: number) =>
      !hasContent(model.getCellRaw(row, column)) &&
      !contentAt(before, row, column) &&
      !model.getMergedCell(row, column) &&
      !isInTable(row, column),
  };
}

/** Adjacent new records. They all take over from the records above the first of them. */
interface NewRecords {
  readonly firstRow: number;
  readonly list: ListAbove | undefined;
  /** The columns in which any of them has a value. A formula is filled into all of them or none. */
  readonly filledTogether: readonly number[];
  /** The columns to fill, by the columns with entered values. Most rows of a long list have the same. */
  readonly known: Map<string, readonly number[]>;
}

export function completeRecords(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return followWriting(runtime, lazyWorkbookRef, (writing) => {
    const { step, sheet } = writing;
    const { rows, areMany, enteredIn, filledFrom, isFree } = cellsOf(writing);
    // Long lists keep their own formats, since changing them would take several times as long.
    const takesFormats = !areMany;
    const taken = new ObjectMatrix<ICellData>();
    const takeOver = (row: number, column: number, format: IStyleData, content: ICellData = {}) => {
      const s = formatTakenOver(sheet, row, column, format);
      if (s || content.f) taken.setValue(row, column, { ...content, ...(s && { s }) });
    };
    function beginRecords(row: number, entered: readonly number[]): NewRecords {
      const list = listAbove(sheet, row, entered);
      return { firstRow: row, list, filledTogether: list?.formulas.size ? filledFrom(row) : [], known: new Map() };
    }

    /** The records that the previous row belongs to. */
    let current: NewRecords | undefined;
    let previousRow = -1;
    /** The last new record of each list. */
    const lastRecords = new Map<ListAbove, number>();
    for (const row of rows) {
      if (row !== previousRow + 1) current = undefined;
      previousRow = row;
      if (current && !(current.list && (takesFormats || current.list.formulas.size > 0))) {
        // The row has nothing to take over.
        if (current.list && lastRecords.has(current.list)) lastRecords.set(current.list, row);
        continue;
      }
      const entered = enteredIn(row);
      if (entered.length === 0) {
        current = undefined;
        continue;
      }
      current ??= beginRecords(row, entered);
      const { firstRow, list, filledTogether, known } = current;
      if (!list) continue;
      const { records, formulas, formatOf } = list;
      if (takesFormats) for (const column of entered) takeOver(row, column, formatOf(column));
      const alike = entered.filter((column) => areLikeRecords(sheet, cellArea(row, column)) !== false);
      if (alike.length === 0 || namesTotals(Object.values(cellsInRow(sheet, row)))) {
        // The row is a total or a note, which ends the list.
        current = undefined;
        continue;
      }
      lastRecords.set(list, row);
      const missing = [...formulas].filter(([column]) => isFree(row, column));
      const hasFigure = alike.some((column) => kindAt(sheet, row, column) !== "text");
      const key = [hasFigure, alike, missing.map(([column]) => column)].join("|");
      const columns = getOrCreate(known, key, () => {
        const copies = missing.map(([column, copy]) => [column, copy(row - firstRow)] as const);
        const reached = hasFigure ? [...alike, ...filledTogether] : alike;
        return columnsFor(sheet, row, { entered: reached, hasFigure }, new Map(copies), records);
      });
      for (const column of columns) {
        const formula = formulas.get(column)?.(row - firstRow) ?? null;
        takeOver(row, column, formatOf(column), { f: formula, si: null, v: null });
      }
    }
    for (const [{ records }, endRow] of lastRecords)
      joinStep(runtime, step, rulesTakenOver(runtime, sheet, records, endRow));
    writeAlong(runtime, { step, sheet }, taken);
  });
}
