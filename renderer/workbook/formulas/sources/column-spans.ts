import { getOrCreate } from "../../../../shared/index.ts";
import type { CellArea } from "../../../../shared/workbook/index.ts";

type Span = [first: number, last: number];

/** Covers any number of cells by few areas, each from the first to the last cell of a column. */
export class ColumnSpans {
  readonly #sheets = new Map<string, Map<number, Span>>();

  get isEmpty(): boolean {
    return this.#sheets.size === 0;
  }

  add(sheetId: string, row: number, column: number): void {
    const columns = getOrCreate(this.#sheets, sheetId, () => new Map<number, Span>());
    const span = getOrCreate(columns, column, (): Span => [row, row]);
    if (row < span[0]) span[0] = row;
    if (row > span[1]) span[1] = row;
  }

  /** The areas. Adjacent columns with the same rows are joined. */
  areas(): { readonly sheetId: string; readonly area: CellArea }[] {
    return [...this.#sheets].flatMap(([sheetId, columns]) => {
      const areas: CellArea[] = [];
      for (const [column, [startRow, endRow]] of [...columns].sort(([a], [b]) => a - b)) {
        const last = areas.at(-1);
        if (last?.endColumn === column - 1 && last.startRow === startRow && last.endRow === endRow)
          last.endColumn = column;
        else areas.push({ startRow, endRow, startColumn: column, endColumn: column });
      }
      return areas.map((area) => ({ sheetId, area }));
    });
  }

  clear(): void {
    this.#sheets.clear();
  }
}
