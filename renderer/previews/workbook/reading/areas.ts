/** Reads the cells that charts and sparklines refer to. */
import { parseArea, type WorkbookCellRecord } from "../../../../shared/workbook/index.ts";
import type { BookCells } from "./book-cells.ts";

const MAX_POINTS = 10_000;
const REFERENCE = /^(?:'((?:[^']|'')+)'|([^'!]+))!([$A-Z\d:]+)$/i;

/** Returns the cells row by row. A reference without a sheet refers to `ownSheet`. */
export type AreaReader = (reference: string, ownSheet: string) => readonly (WorkbookCellRecord | undefined)[];

export function areaReader(cells: BookCells): AreaReader {
  return (reference, ownSheet) => {
    const [, quoted, plain, address = reference] = REFERENCE.exec(reference.trim()) ?? [];
    const sheet = cells.sheet(quoted?.replaceAll("''", "'") ?? plain ?? ownSheet);
    const area = parseArea(address);
    if (!sheet || !area) return [];
    const points: (WorkbookCellRecord | undefined)[] = [];
    for (const row of cells.area(sheet, area)) {
      for (const cell of row) points.push(cell);
      if (points.length > MAX_POINTS) break;
    }
    return points.slice(0, MAX_POINTS);
  };
}
