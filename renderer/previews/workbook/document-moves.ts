/** Where an arrow key leads in a document: to the next cell that has something in it. */
import { type CellArea, parseCell } from "../../../shared/workbook/index.ts";

const DIRECTIONS: Readonly<Record<string, readonly [rows: number, columns: number]>> = {
  ArrowDown: [1, 0],
  ArrowUp: [-1, 0],
  ArrowRight: [0, 1],
  ArrowLeft: [0, -1],
};

function areaOf(cell: Element): CellArea {
  const { row = 0, column = 0 } = parseCell(cell.getAttribute("data-cell") ?? "") ?? {};
  const last = (attribute: string) => Number(cell.getAttribute(attribute) ?? 1) - 1;
  return { startRow: row, startColumn: column, endRow: row + last("rowspan"), endColumn: column + last("colspan") };
}

export function cellBeside(from: Element, key: string): Element | undefined {
  const [rows, columns] = DIRECTIONS[key] ?? [0, 0];
  if (rows === 0 && columns === 0) return undefined;
  const own = areaOf(from);
  let nearest: Element | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const cell of from.closest("section")?.querySelectorAll("[data-cell]") ?? []) {
    const area = areaOf(cell);
    const isInLine = rows
      ? area.startColumn <= own.endColumn && area.endColumn >= own.startColumn
      : area.startRow <= own.endRow && area.endRow >= own.startRow;
    const distance = (area.startRow - own.startRow) * rows + (area.startColumn - own.startColumn) * columns;
    if (isInLine && distance > 0 && distance < least) [nearest, least] = [cell, distance];
  }
  return nearest;
}
