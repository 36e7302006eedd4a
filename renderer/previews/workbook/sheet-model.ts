/** A sheet in the page: the positions of its rows and columns, and the cells of the visible rows. */
import { clamp, getOrCreate, LruCache } from "../../../shared/index.ts";
import { areaContains, areasTouch, type CellArea, type CellPosition } from "../../../shared/workbook/index.ts";
import { type CellLook, type PreviewCell, type PreviewRow, type PreviewSheet, ROWS_PER_BLOCK } from "./protocol.ts";

const KEPT_BLOCKS = 32;

/** Positions of rows or columns in pixels. */
export class Lines {
  private readonly edges: Float64Array;

  constructor(sizes: Float32Array) {
    this.edges = new Float64Array(sizes.length + 1);
    for (const [at, size] of sizes.entries()) this.edges[at + 1] = (this.edges[at] ?? 0) + size;
  }

  get count(): number {
    return this.edges.length - 1;
  }

  /** The start of a line. After the last line, its end. */
  start(index: number): number {
    return this.edges[Math.min(Math.max(index, 0), this.count)] ?? 0;
  }

  size(index: number): number {
    return this.start(index + 1) - this.start(index);
  }

  /** The line at a position, or the nearest one. */
  at(place: number): number {
    let low = 0;
    let high = this.count;
    while (high - low > 1) {
      const middle = (low + high) >>> 1;
      if (this.start(middle) <= place) low = middle;
      else high = middle;
    }
    return low;
  }

  /** The line itself, or the next visible one if it is hidden. */
  shown(index: number): number {
    return this.size(index) > 0 ? index : this.next(index, 1);
  }

  /** The next visible line in steps of 1 or -1. If there is none, the line itself. */
  next(index: number, step: 1 | -1): number {
    let at = index + step;
    while (at >= 0 && at < this.count && this.size(at) === 0) at += step;
    return at >= 0 && at < this.count ? at : clamp(index, 0, this.count - 1);
  }
}

/** The text of a cell in parts with the same format. Without wrapping, line breaks are replaced by spaces. */
export function writtenIn(
  { t = "", r = [[t]], s }: PreviewCell,
  looks: readonly CellLook[],
): NonNullable<PreviewCell["r"]> {
  if (!t.includes("\n") || looks[s ?? -1]?.whiteSpace) return r;
  return r.map(([text, look]) => [text.replaceAll("\n", " "), look]);
}

export class SheetModel {
  readonly rows: Lines;
  readonly columns: Lines;
  readonly #blocks = new LruCache<number, readonly PreviewRow[]>(KEPT_BLOCKS);

  constructor(readonly sheet: PreviewSheet) {
    this.rows = new Lines(sheet.rowHeights);
    this.columns = new Lines(sheet.columnWidths);
  }

  row(index: number): PreviewRow {
    const block = Math.floor(index / ROWS_PER_BLOCK);
    const rows = this.#blocks.getOrCreate(block, () => JSON.parse(this.sheet.blocks[block] ?? "[]"));
    return rows[index % ROWS_PER_BLOCK] ?? [];
  }

  cell({ row, column }: CellPosition): PreviewCell | undefined {
    return this.row(row).find(({ c }) => c === column);
  }

  /**
   * The width for a text that extends over empty neighbouring cells. Numbers don't, since a number that is cut off
   * could be mistaken for another one.
   */
  roomForText(row: PreviewRow, { c }: PreviewCell, look: CellLook | undefined): number | undefined {
    if ((look?.textAlign ?? "left") !== "left" || look?.whiteSpace || look?.writingMode) return undefined;
    const next = row.find((other) => other.c > c && other.t !== undefined);
    return this.columns.start(next?.c ?? this.columns.count) - this.columns.start(c);
  }

  mergesWithin(area: CellArea): readonly CellArea[] {
    return this.sheet.merges.filter((merge) => areasTouch(merge, area));
  }

  /** The merged area that contains a cell, or the cell itself. */
  areaOf({ row, column }: CellPosition): CellArea {
    const alone = { startRow: row, endRow: row, startColumn: column, endColumn: column };
    return this.sheet.merges.find((merge) => areaContains(merge, row, column)) ?? alone;
  }

  box({ startRow, startColumn, endRow, endColumn }: CellArea) {
    const [top, left] = [this.rows.start(startRow), this.columns.start(startColumn)];
    return { top, left, height: this.rows.start(endRow + 1) - top, width: this.columns.start(endColumn + 1) - left };
  }
}

const models = new WeakMap<PreviewSheet, SheetModel>();

export function modelOf(sheet: PreviewSheet): SheetModel {
  return getOrCreate(models, sheet, () => new SheetModel(sheet));
}
