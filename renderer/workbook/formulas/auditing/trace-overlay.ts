/** Draws boxes around the areas that a formula reads, and arrows between cells, on the grid's canvas. */
import type { UniverRenderingContext } from "@univerjs/engine-render";
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { CellArea, CellPosition } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, paintOverSheet } from "../../grid/index.ts";
import "@univerjs/sheets-ui/facade";

interface ArrowDrawing {
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

const MAX_HEAD_LENGTH = 9;
const HALF_WIDTH = 0.42;

/** The corners of an arrowhead, and the middle of its base, where the line ends. Its tip is the end of the arrow. */
export function arrowHead({ x1, y1, x2, y2 }: ArrowDrawing): {
  readonly base: Point;
  readonly corners: readonly [Point, Point];
} {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const [alongX, alongY] = [(x2 - x1) / length, (y2 - y1) / length];
  const head = Math.min(MAX_HEAD_LENGTH, length / 2);
  const base = { x: x2 - alongX * head, y: y2 - alongY * head };
  const side = HALF_WIDTH * head;
  return {
    base,
    corners: [
      { x: base.x - alongY * side, y: base.y + alongX * side },
      { x: base.x + alongY * side, y: base.y - alongX * side },
    ],
  };
}

export interface TraceArrow {
  readonly from: CellPosition;
  readonly to: CellPosition;
}

const COLOR = "#2f6fde";
const SHADE = "#2f6fde14";

/**
 * Draws the traces until the returned function is called. Positions are computed each time, so that the arrows stay
 * correct when columns are resized.
 */
export function drawTraceOverlay(
  runtime: GridRuntime,
  sheet: FWorksheet,
  arrows: readonly TraceArrow[],
  areas: readonly CellArea[],
): () => void {
  const boxOf = (row: number, column: number) => sheet.getRange(row, column).getCellRect();
  const centerOf = ({ row, column }: CellPosition) => {
    const { x, y, width, height } = boxOf(row, column);
    return { x: x + width / 2, y: y + height / 2 };
  };
  return paintOverSheet(runtime, sheet, (context) => {
    context.strokeStyle = COLOR;
    context.lineWidth = 1.5;
    for (const { startRow, startColumn, endRow, endColumn } of areas) {
      const [first, last] = [boxOf(startRow, startColumn), boxOf(endRow, endColumn)];
      context.fillStyle = SHADE;
      context.fillRect(first.x, first.y, last.right - first.x, last.bottom - first.y);
      context.strokeRect(first.x, first.y, last.right - first.x, last.bottom - first.y);
    }
    context.fillStyle = COLOR;
    for (const { from, to } of arrows) {
      if (from.row !== to.row || from.column !== to.column) paintArrow(context, centerOf(from), centerOf(to));
    }
  });
}

type Center = ReturnType<typeof arrowHead>["base"];

function paintArrow(context: UniverRenderingContext, from: Center, to: Center): void {
  const { base, corners } = arrowHead({ x1: from.x, y1: from.y, x2: to.x, y2: to.y });
  context.beginPath();
  context.arc(from.x, from.y, 3, 0, 2 * Math.PI);
  context.fill();
  context.beginPath();
  context.moveTo(from.x, from.y);
  context.lineTo(base.x, base.y);
  context.stroke();
  context.beginPath();
  context.moveTo(to.x, to.y);
  for (const { x, y } of corners) context.lineTo(x, y);
  context.closePath();
  context.fill();
}
