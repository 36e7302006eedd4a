/** The cells of an opened workbook as a person sees them, also where its formulas came without results. */
import { type CellArea, cellKey } from "../../shared/workbook/index.ts";
import { awaitsResult, type OpenedWorkbook, shownText } from "../file/index.ts";

export interface SeenCell {
  readonly row: number;
  readonly column: number;
  readonly text: string;
}

export interface SeenCells {
  /** A formula that can't be calculated by itself shows its text. */
  read(sheetId: string, range: CellArea): Promise<SeenCell[]>;
  forget(): void;
}

export function seenCells(book: OpenedWorkbook): SeenCells {
  let calculation: typeof import("./recalculation/recalculate.ts") | undefined;
  let takesTooLong = false;

  async function resultsIn(sheetId: string, range: CellArea): Promise<ReadonlyMap<number, string>> {
    if (takesTooLong) return new Map();
    calculation ??= await import("./recalculation/recalculate.ts");
    try {
      const { cells, stillOpen } = await calculation.recalculate(book, { edits: [], reads: [{ sheetId, range }] });
      const results = new Map(cells.map(({ row, column, formatted }) => [cellKey(row, column), formatted]));
      for (const cell of stillOpen) if (cell.sheetId === sheetId) results.delete(cellKey(cell.row, cell.column));
      return results;
    } catch {
      takesTooLong = true;
      return new Map();
    }
  }

  return {
    async read(sheetId, range) {
      const { cells } = book.readRange({ sheetId, range });
      const isOpen = cells.map((cell) => awaitsResult(cell, book.file));
      const results = isOpen.includes(true) ? await resultsIn(sheetId, range) : undefined;
      return cells.map((cell, at) => {
        const { row, column, formula = "" } = cell;
        const text = isOpen[at] ? (results?.get(cellKey(row, column)) ?? formula) : shownText(cell, book.file);
        return { row, column, text };
      });
    },
    forget: () => calculation?.forgetCalculation(book),
  };
}
