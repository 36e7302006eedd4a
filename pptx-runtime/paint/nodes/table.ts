import type { TableRenderNode } from "../../render/portable.ts";
import { lineFigure, rectFigure } from "../figures.ts";
import { paintFill } from "../fills/fill.ts";
import { type Pen, paintStroke } from "../stroke.ts";
import { deviceScale, isolated, type Surface } from "../surface.ts";
import { paintText } from "../text/text.ts";
import type { EditedText } from "./options.ts";

/** The maximum distance between two edges that count as one. */
const TOUCH_PX = 0.1;

export function paintTable(surface: Surface, table: TableRenderNode, edited: EditedText | undefined): void {
  const { ctx, platform } = surface;
  const { box, bgFill, cells, sourceId } = table;
  const snap = pixelSnapper(surface);
  paintFill(surface, rectFigure(platform, box), bgFill, box);
  for (const { x, y, w, h, fill } of cells) {
    if (fill.kind === "none") continue;
    const [left, top] = [snap.x(x), snap.y(y)];
    const size = { w: snap.x(x + w) - left, h: snap.y(y + h) - top };
    isolated(ctx, () => {
      ctx.translate(left, top);
      paintFill(surface, rectFigure(platform, size), fill, size);
    });
  }
  for (const { x, y, w, h, diagonals } of cells) {
    const across = (pen: Pen | undefined, from: number, to: number) => {
      if (pen) paintStroke(surface, lineFigure(platform, [x, from, x + w, to]), pen, box);
    };
    across(diagonals?.down, y, y + h);
    across(diagonals?.up, y + h, y);
  }
  for (const { isUpright, at, from, to, pen } of borderLines(cells)) {
    const points = isUpright ? [at, from, at, to] : [from, at, to, at];
    paintStroke(surface, lineFigure(platform, points), pen.dash || pen.compound ? pen : { ...pen, cap: "square" }, box);
  }
  for (const { x, y, row, col, text } of cells) {
    if (!text || (edited?.sourceId === sourceId && edited.row === row && edited.col === col)) continue;
    isolated(ctx, () => {
      ctx.translate(x, y);
      paintText(surface, text);
    });
  }
}

interface BorderLine {
  readonly isUpright: boolean;
  /** The line's x if it is vertical, or else its y. */
  readonly at: number;
  from: number;
  to: number;
  readonly pen: Pen;
}

/**
 * The lines between cells. Each edge is drawn once, as its last cell defines it, and equal ones in a row as a single
 * line: there would be a speck where two meet.
 */
function borderLines(cells: TableRenderNode["cells"]): BorderLine[] {
  const edges = new Map<string, BorderLine>();
  const add = (pen: Pen | undefined, isUpright: boolean, at: number, from: number, length: number) => {
    if (!pen) return;
    const key = `${isUpright} ${at.toFixed(1)} ${from.toFixed(1)} ${length.toFixed(1)}`;
    edges.delete(key);
    edges.set(key, { isUpright, at, from, to: from + length, pen });
  };
  for (const { x, y, w, h, borders } of cells) {
    add(borders?.l, true, x, y, h);
    add(borders?.r, true, x + w, y, h);
    add(borders?.t, false, y, x, w);
    add(borders?.b, false, y + h, x, w);
  }
  const lines: BorderLine[] = [];
  const latest = new Map<string, BorderLine>();
  for (const edge of edges.values()) {
    const key = `${edge.isUpright} ${edge.at.toFixed(1)} ${JSON.stringify(edge.pen)}`;
    const line = latest.get(key);
    if (line && Math.abs(line.to - edge.from) < TOUCH_PX) line.to = edge.to;
    else if (line && Math.abs(edge.to - line.from) < TOUCH_PX) line.from = edge.from;
    else {
      lines.push(edge);
      latest.set(key, edge);
    }
  }
  return lines;
}

/** Aligns edges with device pixels. If two cells met within one, the background would shine through as a seam. */
function pixelSnapper({ ctx }: Surface) {
  const { b, c, e, f } = ctx.getTransform();
  const scale = deviceScale(ctx);
  const along = (origin: number) => (value: number) =>
    b === 0 && c === 0 && scale > 0 ? (Math.round(origin + value * scale) - origin) / scale : value;
  return { x: along(e), y: along(f) };
}
