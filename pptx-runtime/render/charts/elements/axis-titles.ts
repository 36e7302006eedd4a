/** The titles of axes, and the names of their units. */
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import { compact, sumOf } from "../../../../shared/index.ts";
import type { ChartAxisModel, ChartCaption, ChartPlace } from "../../../file/index.ts";
import { AXIS_TEXTS, lookIn } from "../../../file/portable.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas, LabelStyle } from "../canvas.ts";
import { axisLabelStyle } from "./axes.ts";
import type { Insets } from "./legend.ts";
import { stackedLetters, wrapToWidth } from "./wrap.ts";

interface Caption {
  lines: string[];
  style: LabelStyle;
  /** The rotation in degrees. */
  turn: -90 | 0 | 90;
  /** The title's size on the page, after its rotation. */
  w: number;
  h: number;
  place?: ChartPlace;
}

export interface AxisTitle {
  title?: Caption;
  unit?: Caption;
  /** The room that title and unit take beside the axis's labels. Zero if the title overlays the plot. */
  band: number;
}

const LINE_HEIGHT = 1.2;
/** The gap between a title and the labels of its axis, in font sizes. */
const TITLE_GAPS = { side: 0.7, bottom: 0.4 } as const;
/** The maximum width of a horizontal title beside a vertical axis, relative to the chart's width. */
const MAX_LEVEL_SHARE = 0.2;

export function axisTitle(
  canvas: ChartCanvas,
  axis: ChartAxisModel | undefined,
  place: keyof typeof TITLE_GAPS,
): AxisTitle | undefined {
  if (!axis) return undefined;
  const title = axis.title ? measureCaption(canvas, axis, place, titleCaption(axis, axis.title)) : undefined;
  const unit = axis.unitLabel && !axis.hidden ? measureCaption(canvas, axis, place, axis.unitLabel) : undefined;
  if (!title && !unit) return undefined;
  const rooms = [axis.titleOverlay ? undefined : title, unit].flatMap((caption) => caption ?? []);
  const gap = TITLE_GAPS[place] * axisLabelStyle(canvas, axis).fontSizePx;
  const room = place === "side" ? sumOf(rooms.map(({ w }) => w)) : Math.max(0, ...rooms.map(({ h }) => h));
  return compact({ title, unit, band: room > 0 ? room + gap : 0 });
}

function titleCaption(axis: ChartAxisModel, text: string): ChartCaption {
  return compact<ChartCaption>({
    ...lookIn(AXIS_TEXTS.title, axis),
    text,
    turn: axis.titleTurn,
    place: axis.titlePlace,
  });
}

/**
 * Measures a title in the size and colour of the axis's labels. Beside a vertical axis, it reads upwards unless it has
 * its own rotation.
 */
function measureCaption(
  canvas: ChartCanvas,
  axis: ChartAxisModel,
  side: keyof typeof TITLE_GAPS,
  { text, turn = -90, place, ...look }: ChartCaption,
): Caption {
  const style = canvas.textStyle({ sizePt: axis.labelSizePt, color: axis.labelColor, ...look }, { bold: true });
  const measure = (line: string) => canvas.measure(line, style);
  const lineHeight = LINE_HEIGHT * style.fontSizePx;
  if (side === "side" && turn !== "stacked" && Math.abs(turn) >= 45)
    return compact({ lines: [text], style, turn: turn < 0 ? -90 : 90, w: lineHeight, h: measure(text), place });

  const most = MAX_LEVEL_SHARE * canvas.w;
  const wrapped = () => wrapToWidth(text, most, measure);
  const lines = side === "bottom" ? [text] : turn === "stacked" ? stackedLetters(text) : wrapped();
  return compact({ lines, style, turn: 0, w: canvas.widest(lines, style), h: lineHeight * lines.length, place });
}

/** The titles of a chart whose value axis is on the left and whose category or x axis is at the bottom. */
export interface AxisTitles {
  left?: AxisTitle;
  bottom?: AxisTitle;
}

export function uprightAxisTitles(canvas: ChartCanvas): AxisTitles {
  const { valAxis, catAxis } = canvas.model;
  return { left: axisTitle(canvas, valAxis, "side"), bottom: axisTitle(canvas, catAxis, "bottom") };
}

/**
 * Draws the titles at the edges of the area that margin and legend leave: beside their labels, which may be on the
 * right and on top. A title is centred on the plot, and a unit stands at the end of the axis.
 */
export function drawAxisTitles(
  canvas: ChartCanvas,
  { left, bottom }: AxisTitles,
  plot: PxRect,
  area: Insets,
  { onRight = false, onTop }: { onRight?: boolean; onTop?: boolean } = {},
): void {
  if (left) drawSideTitle(canvas, left, plot, area, onRight);
  const topOf = ({ h }: Caption) => (onTop ? area.top : area.bottom - h);
  const { title, unit } = bottom ?? {};
  if (title) drawCaption(canvas, title, [plot.x + (plot.w - title.w) / 2, topOf(title)]);
  if (unit) drawCaption(canvas, unit, [plot.x + plot.w - unit.w, topOf(unit)]);
}

export function drawSideTitle(
  canvas: ChartCanvas,
  { title, unit }: AxisTitle,
  plot: PxRect,
  area: Insets,
  onRight: boolean,
): void {
  const leftOf = ({ w }: Caption, outside = 0) => (onRight ? area.right - outside - w : area.left + outside);
  if (title) drawCaption(canvas, title, [leftOf(title), plot.y + (plot.h - title.h) / 2]);
  if (unit) drawCaption(canvas, unit, [leftOf(unit, title?.w), plot.y]);
}

function drawCaption(canvas: ChartCanvas, { lines, style, turn, w, h, place }: Caption, automatic: Point): void {
  const [left, top] = canvas.placed(place, automatic, { w, h });
  for (const [index, line] of lines.entries()) {
    if (turn < 0) canvas.label(line, [left, top + h], { ...style, rotationDeg: turn });
    else if (turn > 0) canvas.label(line, [left + w, top], { ...style, rotationDeg: turn });
    else {
      const x = left + (w - canvas.measure(line, style)) / 2;
      canvas.label(line, [x, top + (index * h) / lines.length], style);
    }
  }
}
