import type { CellArea } from "../../../../shared/workbook/index.ts";

type Span = readonly [first: number, last: number];

/** Any number of cells as few areas: each column from its first cell to its last. */
export class ColumnSpans {
  readonly #sheets = new Map<string, Map<number, Span>>();

  get isEmpty(): boolean {
    return this.#sheets.size === 0;
  }

  add(sheetId: string, row: number, column: number): void {
    const columns = this.#sheets.get(sheetId) ?? new Map<number, Span>();
    this.#sheets.set(sheetId, columns);
    const [first, last] = columns.get(column) ?? [row, row];
    columns.set(column, [Math.min(first, row), Math.max(last, row)]);
  }

  /** Neighbouring columns with the same rows come together. */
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
