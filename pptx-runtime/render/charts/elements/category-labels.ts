/** Fits category labels that are wider than their slots: they wrap if that is enough, and else are rotated. */
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import { maxOf, RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import type { ChartModel } from "../../../file/index.ts";
import { CJK_RE } from "../../../file/portable.ts";
import type { ChartCanvas, LabelStyle } from "../canvas.ts";
import { axisLabelStyle } from "./axes.ts";
import { stackedLetters, withEllipsis, wrapToWidth } from "./wrap.ts";

export interface AxisLabel {
  text: string;
  /** The label's category, or its slot on a date axis. */
  place: number;
}

interface AnyFit {
  labels: readonly AxisLabel[];
  height: number;
  /** The interval at which labels are shown. */
  every: number;
}

interface TurnedFit extends AnyFit {
  kind: "turned";
  rotationDeg: number;
  /** The maximum length of a label. A longer one is shortened, since it would extend beyond the chart. */
  longest: number;
}

interface LevelFit extends AnyFit {
  kind: "level";
  /** The lines of each label. */
  lines: string[][];
}

export type LabelFit = TurnedFit | LevelFit;

/** The distance between the axis and the labels, in font sizes. */
export const CATEGORY_LABEL_DROP = 0.75;
export const CATEGORY_LINE_HEIGHT = 1.2;
const MAX_LINES = 5;
/** The greatest height of the band of labels, in heights of the chart. */
const MAX_HEIGHT = 0.45;
/** The minimum width of a line, in font sizes. With less, short names would be broken. */
const MIN_LINE_WIDTH = 3;
/** The minimum distance between adjacent labels, perpendicular to their text, in font sizes. */
export const LABEL_PITCH = 1.1;
/** The minimum gap between horizontal labels, in font sizes. With less, adjacent ones look like a single text. */
const LEVEL_GAP = 0.3;

export function categoryLabels({ categories }: ChartModel): AxisLabel[] {
  return categories.map((text, place) => ({ text, place }));
}

/** Fits the labels of a category axis. `slot` is the width that each of them has. */
export function fitCategoryLabels(canvas: ChartCanvas, slot: number, labels: readonly AxisLabel[]): LabelFit {
  const { catAxis } = canvas.model;
  const texts = labels.map(({ text }) => text);
  const style = axisLabelStyle(canvas, catAxis);
  const size = style.fontSizePx;
  const widest = Math.max(canvas.widest(texts, style), 1);
  const every = catAxis?.tickLblSkip ?? 1;
  const turned = (rotationDeg: number): LabelFit => {
    const rise = Math.abs(Math.sin(rotationDeg * RADIANS_PER_DEGREE));
    const foot = size * Math.abs(Math.cos(rotationDeg * RADIANS_PER_DEGREE));
    const spread = slot * rise;
    const fitting = spread > 0 ? Math.ceil((LABEL_PITCH * size) / spread) : 1;
    const extent = Math.min(widest * rise + foot, MAX_HEIGHT * canvas.h);
    return {
      kind: "turned",
      labels,
      rotationDeg,
      longest: rise > 0 ? (extent - foot) / rise : Number.POSITIVE_INFINITY,
      every: catAxis?.tickLblSkip ?? fitting,
      height: extent + 0.2 * size,
    };
  };
  const level = (lines: string[][]): LabelFit => {
    const lineCounts = lines.map(({ length }) => length);
    return {
      kind: "level",
      labels,
      lines,
      every,
      height: (CATEGORY_LABEL_DROP + CATEGORY_LINE_HEIGHT * maxOf(lineCounts, 1) + 0.15) * size,
    };
  };
  const maxLines = Math.floor((MAX_HEIGHT * canvas.h) / (CATEGORY_LINE_HEIGHT * size));
  if (catAxis?.labelStacked) {
    if (!CJK_RE.test(texts.join(""))) return turned(90);
    const stacked = texts.map(stackedLetters);
    return level(
      stacked.map((letters) => (letters.length > maxLines ? [...letters.slice(0, maxLines - 1), "…"] : letters)),
    );
  }
  if (catAxis?.labelRotDeg !== undefined) return turned(catAxis.labelRotDeg);

  const room = slot * every - LEVEL_GAP * size;
  const measure = (text: string) => canvas.measure(text, style);
  if (texts.length < 2 || widest <= room) return level(texts.map((text) => [text]));
  const wrapped = texts.map((text) => wrapToWidth(text, room, measure));
  const fits =
    room >= MIN_LINE_WIDTH * size &&
    wrapped.every(
      (lines) => lines.length <= Math.min(MAX_LINES, maxLines) && lines.every((line) => measure(line) <= room),
    );
  return fits ? level(wrapped) : turned(-45);
}

/**
 * Draws the labels at the points that `footOf` returns. `drop` is the distance from there to the top of a horizontal
 * label, in font sizes.
 */
export function drawFittedLabels(
  canvas: ChartCanvas,
  fit: LabelFit,
  style: LabelStyle,
  footOf: (place: number) => Point,
  drop: (lineCount: number) => number,
): void {
  for (const [at, { text, place }] of fit.labels.entries()) {
    if (!text || at % fit.every !== 0) continue;
    const [x, y] = footOf(place);
    if (fit.kind === "turned") {
      drawTurnedLabel(canvas, text, [x, y], style, fit);
      continue;
    }
    const lines = fit.lines[at] ?? [];
    for (const [index, line] of lines.entries()) {
      const top = y + (drop(lines.length) + CATEGORY_LINE_HEIGHT * index) * style.fontSizePx;
      canvas.label(line, [x, top], style, "middle");
    }
  }
}

/** Draws a rotated label. Text that rises ends below the middle of its slot, and text that falls starts there. */
function drawTurnedLabel(
  canvas: ChartCanvas,
  text: string,
  [footX, footY]: Point,
  style: LabelStyle,
  { rotationDeg, longest }: TurnedFit,
): void {
  const { fontSizePx } = style;
  const [across, down] = [Math.cos(rotationDeg * RADIANS_PER_DEGREE), Math.sin(rotationDeg * RADIANS_PER_DEGREE)];
  const measure = (shown: string) => canvas.measure(shown, style);
  // If the plot has a manual layout, there may be less room than the labels need.
  const toSide = rotationDeg < 0 && across > 0.1 ? (footX - 0.5 * fontSizePx) / across : Number.POSITIVE_INFINITY;
  const toFoot = down === 0 ? Number.POSITIVE_INFINITY : (canvas.h - footY) / Math.abs(down);
  const room = Math.min(longest, toSide, toFoot);
  const shown = measure(text) > room + 1 ? withEllipsis(text, room, measure) : text;
  const lead = rotationDeg < 0 ? measure(shown) : 0;
  const x = footX - 0.5 * fontSizePx - lead * across;
  const y = footY + 0.15 * fontSizePx - lead * down;
  canvas.label(shown, [x, y], { ...style, rotationDeg });
}
