/** Returns the cells of a workbook as people would see them today, even if formulas have no stored results. */
import { asShown } from "../../ooxml/symbols/portable.ts";
import { getOrCreate } from "../../shared/index.ts";
import {
  cellKey,
  type RichRun,
  type WorkbookRangeRequest,
  type WorkbookRangeResult,
  type WorkbookRecalcResult,
} from "../../shared/workbook/index.ts";
import { isResultMissing, type OpenedWorkbook, shownText } from "../file/index.ts";

type SheetRange = Pick<WorkbookRangeRequest, "sheetId" | "range">;

export interface SeenCell {
  readonly row: number;
  readonly column: number;
  readonly text: string;
  /** The value if it is a number. */
  readonly number?: number;
  /** The cell's text in runs of the same format. */
  readonly rich?: readonly RichRun[];
  readonly isStruck?: true;
  /**
   * Whether the value is outdated. It depends on the date, but can't be computed on its own, so it is from the last
   * save.
   */
  readonly isOld?: true;
}

interface SeenRange extends Pick<WorkbookRangeResult, "rows" | "merges" | "autoFilter"> {
  readonly cells: SeenCell[];
}

export interface SeenCells {
  /**
   * Reads the cells of a range. A formula without a stored result that can't be computed on its own is returned as
   * text.
   */
  read(range: SheetRange): Promise<SeenRange>;
  /** Whether all necessary formulas were computed within the time limit. */
  isComplete(): boolean;
  forget(): void;
}

/** The cells of a sheet by their positions. */
interface Results {
  readonly cells: Map<number, WorkbookRecalcResult["cells"][number]>;
  readonly old: Set<number>;
}

/**
 * Prepares the cells for reading. `ranges` are all areas that will be read. Their formulas are computed together if
 * necessary, up to the time limit.
 */
export function seenCells(book: OpenedWorkbook, ranges: SheetRange[], maxMs?: number): SeenCells {
  let calculation: typeof import("./recalculation/recalculate.ts") | undefined;
  let results: ReadonlyMap<string, Results> | undefined;
  let isComplete = true;

  async function calculate(): Promise<ReadonlyMap<string, Results>> {
    calculation ??= await import("./recalculation/recalculate.ts");
    const sheets = new Map<string, Results>();
    const renewed = await calculation.renew(book, ranges, maxMs).catch(() => undefined);
    isComplete = renewed?.isCutShort === false;
    if (!renewed) return sheets;
    const resultsOf = (id: string) => getOrCreate(sheets, id, (): Results => ({ cells: new Map(), old: new Set() }));
    for (const cell of renewed.cells) resultsOf(cell.sheetId).cells.set(cellKey(cell.row, cell.column), cell);
    for (const { sheetId, row, column } of renewed.outdated) resultsOf(sheetId).old.add(cellKey(row, column));
    return sheets;
  }

  const isOfToday = changesWithDay(book);
  return {
    async read({ sheetId, range }) {
      const { cells, rows, merges, autoFilter } = book.readRange({ sheetId, range });
      if (isOfToday || cells.some((cell) => isResultMissing(cell, book.file))) results ??= await calculate();
      const { cells: renewed, old } = results?.get(sheetId) ?? {};
      const seen = cells.map((cell): SeenCell => {
        const { row, column, formula = "", rich, styleIndex = 0 } = cell;
        const key = cellKey(row, column);
        const result = renewed?.get(key);
        const text = result?.formatted ?? (isResultMissing(cell, book.file) ? undefined : shownText(cell, book.file));
        const number = result ? result.number : cell.value;
        const { fontFamily, strikethrough } = book.file.styles[styleIndex] ?? {};
        return {
          row,
          column,
          text: text === undefined ? formula : asShown(text, fontFamily),
          ...(typeof number === "number" && { number }),
          ...(rich && { rich: rich.map((run) => ({ ...run, text: asShown(run.text, run.family ?? fontFamily) })) }),
          ...(strikethrough && { isStruck: true }),
          ...(old?.has(key) && { isOld: true }),
        };
      });
      return { cells: seen, rows, merges, autoFilter };
    },
    isComplete: () => isComplete,
    forget: () => calculation?.forgetCalculation(book),
  };
}

const DAY_FUNCTIONS = ["TODAY(", "NOW("];

/** Whether a formula uses the current date or time. The stored results are from the last save. */
export function changesWithDay({ file, package: { sheets } }: OpenedWorkbook): boolean {
  return DAY_FUNCTIONS.some(
    (name) =>
      file.definedNames.some(({ formula }) => formula.toUpperCase().includes(name)) ||
      sheets.some(({ xml }) => xml.bytes.indexOf(name) >= 0),
  );
}
