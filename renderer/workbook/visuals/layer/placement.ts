/** Converts between the cells to which a drawing is anchored and its box in the sheet's pixels. */
import { clamp, EMU_PER_PX, firstIndex } from "../../../../shared/index.ts";
import type { CellArea, DrawingAnchor, VisualObject } from "../../../../shared/workbook/index.ts";

/** The ends of all rows or columns in pixels. Hidden ones have the same end as the one before. */
export interface SheetLines {
  readonly rows: readonly number[];
  readonly columns: readonly number[];
}

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

const startOf = (ends: readonly number[], index: number) =>
  index > 0 ? (ends[Math.min(index, ends.length) - 1] ?? 0) : 0;

/** Offsets are limited to their cell, which may have become smaller. */
function edgeAt(ends: readonly number[], index: number, offset: number): number {
  const start = startOf(ends, index);
  return start + clamp(offset / EMU_PER_PX, 0, Math.max(0, (ends[index] ?? start) - start));
}

export function boxOfAnchor({ rows, columns }: SheetLines, anchor: DrawingAnchor): Box {
  const left = edgeAt(columns, anchor.fromColumn, anchor.fromColumnOffset);
  const top = edgeAt(rows, anchor.fromRow, anchor.fromRowOffset);
  return {
    left,
    top,
    width: Math.max(0, edgeAt(columns, anchor.toColumn, anchor.toColumnOffset) - left),
    height: Math.max(0, edgeAt(rows, anchor.toRow, anchor.toRowOffset) - top),
  };
}

type Placed = Pick<VisualObject, "anchor" | "ownSize">;

export function boxOfVisual(lines: SheetLines, { anchor, ownSize }: Placed): Box {
  const box = boxOfAnchor(lines, anchor);
  return ownSize ? { ...box, width: ownSize.width / EMU_PER_PX, height: ownSize.height / EMU_PER_PX } : box;
}

export function coveredCells(lines: SheetLines, visual: Placed): DrawingAnchor {
  return visual.ownSize ? anchorOfBox(lines, boxOfVisual(lines, visual)) : visual.anchor;
}

export function boxOfArea({ rows, columns }: SheetLines, area: CellArea): Box {
  const [left, top] = [startOf(columns, area.startColumn), startOf(rows, area.startRow)];
  return {
    left,
    top,
    width: startOf(columns, area.endColumn + 1) - left,
    height: startOf(rows, area.endRow + 1) - top,
  };
}

/** The index of the row or column at a position. */
export function lineAt(ends: readonly number[], place: number): number {
  return firstIndex(ends.length - 1, (index) => (ends[index] ?? 0) > place);
}

/** The index of the row or column at a position, and the offset within it. */
function locate(ends: readonly number[], place: number): [index: number, offset: number] {
  const line = lineAt(ends, place);
  return [line, Math.round((place - startOf(ends, line)) * EMU_PER_PX)];
}

export function anchorOfBox({ rows, columns }: SheetLines, { left, top, width, height }: Box): DrawingAnchor {
  const [fromRow, fromRowOffset] = locate(rows, Math.max(0, top));
  const [fromColumn, fromColumnOffset] = locate(columns, Math.max(0, left));
  const [toRow, toRowOffset] = locate(rows, Math.min(Math.max(0, top) + height, rows.at(-1) ?? 0));
  const [toColumn, toColumnOffset] = locate(columns, Math.min(Math.max(0, left) + width, columns.at(-1) ?? 0));
  return { fromRow, fromColumn, fromRowOffset, fromColumnOffset, toRow, toColumn, toRowOffset, toColumnOffset };
}

export function intersects(one: Box, other: Box): boolean {
  return (
    one.left <= other.left + other.width &&
    other.left <= one.left + one.width &&
    one.top <= other.top + other.height &&
    other.top <= one.top + one.height
  );
}
