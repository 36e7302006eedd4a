import { compact, sumOf } from "../../../shared/index.ts";
import {
  type CellBorders,
  type CellDiagonals,
  type TableCellModel,
  type TableElement,
  tableRowGridCols,
} from "../../file/index.ts";
import { dependsOnHeight, layoutText } from "../text/index.ts";
import {
  emuToPx,
  type RenderBox,
  type RenderCellBorders,
  type RenderTableCell,
  resolveFill,
  resolveStroke,
  type TableRenderNode,
  type TextLayout,
  type Viewport,
} from "../tree/index.ts";
import { type NodeContext, nodeBase } from "./node-context.ts";

/** The maximum difference between the sizes of grid and frame. Beyond it, the grid's size is used. */
const GRID_TOLERANCE_PX = 0.5;
/** A height taken from the grid's edges differs from the stated one by rounding. */
const SAME_HEIGHT_PX = 1e-9;

/** A cell that isn't covered by a merge, with its horizontal position. */
interface GridCell {
  model: TableCellModel;
  row: number;
  col: number;
  x: number;
  w: number;
  /** Lays out the text for a height. */
  textIn: (h: number) => TextLayout | undefined;
}

export function buildTable(table: TableElement, box: RenderBox, context: NodeContext): TableRenderNode {
  const { viewport, media } = context;
  const { cx, cy } = table.transform.offset;
  const gridX = runningSums(gridLengths(table.colWidths, cx, box.w, viewport));
  const totalW = gridX.at(-1) ?? 0;
  const rows = table.rows.map((cells, row) => uncoveredCells(cells, row, gridX, context));
  const statedHeights = gridLengths(table.rowHeights, cy, box.h, viewport);
  const rowHeights = statedHeights.map((height, row) => fittedRowHeight(rows[row] ?? [], height));
  const gridY = runningSums(withRoomForSpans(rows.flat(), rowHeights));
  const totalH = gridY.at(-1) ?? 0;
  const place = (cell: GridCell) => (table.rtl ? { ...cell, x: totalW - cell.x - cell.w } : cell);
  return compact<TableRenderNode>({
    type: "table",
    ...nodeBase(table.id, {
      ...box,
      w: Math.abs(totalW - box.w) > GRID_TOLERANCE_PX ? totalW : box.w,
      h: totalH > box.h + GRID_TOLERANCE_PX ? totalH : box.h,
    }),
    cells: rows.flat().map((cell) => buildCell(place(cell), gridY, table, context)),
    styleId: table.styleId,
    styleIsCustom: table.styleId ? table.styleIsCustom : undefined,
    bgFill: table.bgFill && resolveFill(table.bgFill, viewport, media),
    gridX,
    gridY,
    rtl: table.rtl || undefined,
    styleFlags: table.styleFlags && { ...table.styleFlags },
  });
}

/** The lengths of columns or rows in pixels. If the frame was resized by its group, they are stretched with it. */
function gridLengths(lengths: readonly number[], frameEmu: number, framePx: number, { scale }: Viewport): number[] {
  const stretch = frameEmu === 0 ? 1 : framePx / emuToPx(frameEmu, scale);
  return lengths.map((length) => emuToPx(length, scale) * stretch);
}

function runningSums(lengths: readonly number[]): number[] {
  const edges = [0];
  for (const length of lengths) edges.push((edges.at(-1) ?? 0) + length);
  return edges;
}

/** The part of the grid that a cell covers. A span that extends beyond the grid ends with it. */
function stretchOf(edges: readonly number[], first: number, span = 1): [start: number, length: number] {
  const edge = (index: number) => edges[Math.min(index, edges.length - 1)] ?? 0;
  return [edge(first), edge(first + span) - edge(first)];
}

function uncoveredCells(
  cells: readonly TableCellModel[],
  row: number,
  gridX: readonly number[],
  context: NodeContext,
): GridCell[] {
  const gridCols = tableRowGridCols(cells);
  return cells.flatMap((model, col) => {
    const [x, w] = stretchOf(gridX, gridCols[col] ?? col, model.gridSpan);
    return model.merged ? [] : [{ model, row, col, x, w, textIn: cellText(model, w, context) }];
  });
}

/** The height of a row, which grows with the text of its cells. Cells that span several rows don't count. */
function fittedRowHeight(cells: readonly GridCell[], statedHeight: number): number {
  return cells.reduce((height, { model, textIn }) => {
    const text = (model.rowSpan ?? 1) > 1 ? undefined : textIn(height);
    return text ? Math.max(height, neededHeight(text)) : height;
  }, statedHeight);
}

function neededHeight({ inkBottom, contentHeight, insets }: TextLayout): number {
  return (inkBottom ?? contentHeight) + insets.t + insets.b;
}

/** Enlarges rows for cells that span several: the last row gets the missing height. Upright text needs none. */
function withRoomForSpans(cells: readonly GridCell[], rowHeights: readonly number[]): number[] {
  const heights = [...rowHeights];
  for (const { model, row, textIn } of cells) {
    const last = Math.min(row + (model.rowSpan ?? 1), heights.length) - 1;
    if (last <= row || model.text?.vert) continue;
    const height = sumOf(heights.slice(row, last + 1));
    const text = textIn(height);
    heights[last] = (heights[last] ?? 0) + Math.max((text ? neededHeight(text) : 0) - height, 0);
  }
  return heights;
}

function buildCell(
  cell: GridCell,
  gridY: readonly number[],
  table: TableElement,
  context: NodeContext,
): RenderTableCell {
  const { model, row, col, x, w } = cell;
  const { gridSpan = 1, rowSpan = 1 } = model;
  const [y, h] = stretchOf(gridY, row, rowSpan);
  return compact<RenderTableCell>({
    x,
    y,
    w,
    h,
    row,
    col,
    gridSpan: gridSpan > 1 ? gridSpan : undefined,
    rowSpan: rowSpan > 1 ? rowSpan : undefined,
    fill: resolveFill(model.fill, context.viewport, context.media),
    borders: model.borders && cellBorders(model.borders, table.rtl ?? false, context.viewport),
    diagonals: model.diagonals && cellDiagonals(model.diagonals, table.rtl ?? false, context.viewport),
    text: cell.textIn(h),
  });
}

function cellBorders({ l, r, t, b }: CellBorders, rtl: boolean, viewport: Viewport): RenderCellBorders | undefined {
  const borders = compact({
    l: resolveStroke(rtl ? r : l, viewport),
    r: resolveStroke(rtl ? l : r, viewport),
    t: resolveStroke(t, viewport),
    b: resolveStroke(b, viewport),
  });
  return Object.keys(borders).length > 0 ? borders : undefined;
}

function cellDiagonals({ down, up }: CellDiagonals, rtl: boolean, viewport: Viewport): RenderTableCell["diagonals"] {
  return compact({ down: resolveStroke(rtl ? up : down, viewport), up: resolveStroke(rtl ? down : up, viewport) });
}

/** The text layout of a cell. The one with which its row was measured is used again, unless the height has changed. */
function cellText(
  { text: body }: TableCellModel,
  w: number,
  { metrics, media, viewport: vp }: NodeContext,
): GridCell["textIn"] {
  if (!body?.paragraphs.length) return () => undefined;
  let last: { h: number; layout: TextLayout } | undefined;
  return (h) => {
    if (!last || (dependsOnHeight(body) && Math.abs(h - last.h) > SAME_HEIGHT_PX)) {
      last = {
        h,
        layout: layoutText({ body, boxWidthPx: w, boxHeightPx: h, metrics, media, vp, trimEdgeSpacing: true }),
      };
    }
    return last.layout;
  };
}
