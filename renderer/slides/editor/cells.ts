/** The cells of a table that the person has chosen. */
import type { RenderTableCell, TableRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { type CellAddress, type EditorState, editor } from "./store.ts";

/** A block of cells. Rows and columns are counted from 0, and the last ones belong to it. */
export interface CellRange {
  readonly top: number;
  readonly left: number;
  readonly bottom: number;
  readonly right: number;
}

export function rangeOfCell({ row, col, rowSpan = 1, gridSpan = 1 }: RenderTableCell): CellRange {
  return { top: row, left: col, bottom: row + rowSpan - 1, right: col + gridSpan - 1 };
}

export function cellsIn({ cells }: TableRenderNode, range: CellRange): RenderTableCell[] {
  return cells.filter((cell) => {
    const { top, left, bottom, right } = rangeOfCell(cell);
    return top <= range.bottom && bottom >= range.top && left <= range.right && right >= range.left;
  });
}

function around(a: CellRange, b: CellRange): CellRange {
  const [top, left] = [Math.min(a.top, b.top), Math.min(a.left, b.left)];
  return { top, left, bottom: Math.max(a.bottom, b.bottom), right: Math.max(a.right, b.right) };
}

/** The smallest block that holds both cells and cuts no merged one. Undefined if the table no longer has such cells. */
function rangeBetween(table: TableRenderNode, from: CellAddress, to: CellAddress): CellRange | undefined {
  const spot = ({ row, col }: CellAddress) => ({ top: row, left: col, bottom: row, right: col });
  let touched = cellsIn(table, around(spot(from), spot(to)));
  while (touched.length > 0) {
    const range = touched.map(rangeOfCell).reduce(around);
    const covered = cellsIn(table, range);
    if (covered.length === touched.length) return range;
    touched = covered;
  }
  return undefined;
}

/** The chosen block, or else the cell that is being typed in. Undefined while the table is selected as a whole. */
export function activeRange({ chosenCells, editingCell }: EditorState, table: TableRenderNode): CellRange | undefined {
  if (editingCell?.sourceId === table.sourceId) return rangeBetween(table, editingCell, editingCell);
  return chosenCells?.sourceId === table.sourceId ? rangeBetween(table, chosenCells.from, chosenCells.to) : undefined;
}

/** The cells that a command acts on: those of the active range, or all. */
export function activeCells(state: EditorState, table: TableRenderNode): RenderTableCell[] {
  const range = activeRange(state, table);
  return range ? cellsIn(table, range) : table.cells;
}

export function chooseCells(sourceId: string, from: CellAddress, to: CellAddress = from): void {
  editor.setState({ chosenCells: { sourceId, from, to } });
}
