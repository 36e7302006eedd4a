/** What category labels do when they are wider than their slots: they wrap if that is enough, and else turn. */
import { maxOf } from "../../../../../shared/index.ts";
import { D2R } from "../../../geometry/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { axisLabelStyle } from "../../elements/axes.ts";
import { wrapToWidth } from "../../elements/wrap.ts";
import { slotCount } from "../../series-values.ts";

export type LabelFit = { height: number } & (
  | { kind: "turned"; rotationDeg: number }
  /** The lines of each category. */
  | { kind: "level"; lines: string[][] }
);

/** In font sizes. */
export const CATEGORY_LABEL_DROP = 0.75;
export const CATEGORY_LINE_HEIGHT = 1.2;
const MAX_LINES = 3;
/** In slots. */
const TOLERATED_WIDTH = 1.05;
/**
 * Narrower than the tolerated width: lines are broken to fit 0.95 of a slot, but a single long
 * word may still take up to 1.05.
 */
const WRAP_WIDTH = 0.95;

/**
 * An explicit rotation wins, then wrapping is tried, and only then is the choice between turning
 * and one level line made by width.
 */
export function fitCategoryLabels(canvas: ChartCanvas, plotWidth: number): LabelFit {
  const { catAxis, categories } = canvas.model;
  const style = axisLabelStyle(canvas, catAxis);
  const size = style.fontSizePx;
  const widest = Math.max(canvas.widest(categories, style), 1);
  const turned = (rotationDeg: number): LabelFit => {
    // The height of the widest label's rotated box. At -45 degrees, 60 px of text in a 10 px font
    // gives about 49.5 px. The cap at 0.35 of the canvas height keeps long names from taking over
    // the chart.
    const extent = widest * Math.abs(Math.sin(rotationDeg * D2R)) + size * Math.abs(Math.cos(rotationDeg * D2R));
    return { kind: "turned", rotationDeg, height: Math.min(extent, 0.35 * canvas.h) + 0.2 * size };
  };
  const level = (lines: string[][]): LabelFit => {
    const lineCounts = lines.map(({ length }) => length);
    return {
      kind: "level",
      lines,
      height: (CATEGORY_LABEL_DROP + CATEGORY_LINE_HEIGHT * maxOf(lineCounts, 1) + 0.15) * size,
    };
  };
  // An angle of 0 counts as set too, so such labels are never wrapped.
  if (catAxis?.labelRotDeg !== undefined) return turned(catAxis.labelRotDeg);

  // Skipped labels leave their room to the one that is drawn: 600 px over 12 slots with a skip of
  // 2 gives 100 px.
  const slot = (plotWidth / slotCount(canvas.model)) * (catAxis?.tickLblSkip ?? 1);
  const overflows = (slots: number) => categories.length >= 2 && widest > slots * slot;
  const wrapped = overflows(TOLERATED_WIDTH) && wrapAll(categories, slot, (text) => canvas.measure(text, style));
  if (wrapped) return level(wrapped);
  // Text too wide for its slot but not wrappable stays on one line up to 1.3 slots, while dates
  // turn beyond 1. A lone category never turns here, having no neighbour to run into.
  return overflows(catAxis?.isDate ? 1 : 1.3) ? turned(-45) : level(categories.map((text) => [text]));
}

/** Nothing unless wrapping makes every label fit. */
function wrapAll(texts: readonly string[], slot: number, measure: (text: string) => number): string[][] | undefined {
  const wrapped: string[][] = [];
  for (const text of texts) {
    const lines = wrapToWidth(text, WRAP_WIDTH * slot, measure);
    // One label that fails discards the wrapping of all, so labels are never partly wrapped and
    // partly turned.
    if (lines.length > MAX_LINES || lines.some((line) => measure(line) > TOLERATED_WIDTH * slot)) return undefined;
    wrapped.push(lines);
  }
  return wrapped.some((lines) => lines.length > 1) ? wrapped : undefined;
}
