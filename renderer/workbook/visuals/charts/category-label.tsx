import { maxOf } from "../../../../shared/index.ts";
import type { ChartSummary } from "../../../../shared/workbook/index.ts";
import { partOf } from "./drawing-context.ts";
import type { PlotFrame } from "./plot-frame.ts";
import { isWhole, minCategoryWidth, splitCategory, textWidth } from "./texts.ts";

interface Props {
  readonly text: string;
  readonly index: number;
  readonly slotWidth: number;
  /** How many categories share a label. */
  readonly stride: number;
  readonly frame: PlotFrame;
}

/** The space between neighbouring labels. */
const GAP = 6;
/** The distance between the plot and the labels of its value axes. */
const FIGURE_DISTANCE = 4;

export function CategoryLabel({ text, index, slotWidth, stride, frame }: Props) {
  if (index % stride !== 0) return null;
  const x = frame.left + (index + 0.5) * slotWidth;
  const width = slotWidth * stride - GAP;
  // The first of two lines is at the same height as the lowest label of a value axis, and must not overlap it.
  const besideFigures = 2 * (Math.min(x - frame.left, frame.right - x) + FIGURE_DISTANCE);
  const lines = splitCategory(text, width, Math.min(width, besideFigures));
  const first = frame.bottom + (lines.length > 1 ? 12 : 18);
  return (
    <text className="axis-label" textAnchor="middle" {...partOf({ kind: "category-axis" })}>
      {lines.map((line, at) => (
        <tspan key={at === 0 ? "first" : "second"} x={x} y={first + 11 * at}>
          {line}
        </tspan>
      ))}
    </text>
  );
}

const MAX_AHEAD = 1000;

/** The names of all categories, followed by empty ones as far as trend lines are extended. */
export function categoryNames({ series }: ChartSummary): string[] {
  const count = maxOf(
    series.map(({ values }) => values.length),
    1,
  );
  const ahead = maxOf(
    series.map(({ trend }) => Math.ceil(trend?.forward ?? 0)),
    0,
  );
  const names = series.find(({ categories }) => categories.length > 0)?.categories ?? [];
  return Array.from({ length: count + Math.min(ahead, MAX_AHEAD) }, (_, at) =>
    at < count ? (names[at] ?? String(at + 1)) : "",
  );
}

const MIN_WIDTH = 26;

/** The number of categories for each label, so that the labels don't overlap. */
export function labelStride(categories: readonly string[], slotWidth: number): number {
  const widths = categories.map((text) =>
    // Labels can have two lines, so only half of their width has to fit.
    isWhole(text) ? textWidth(text) : Math.max(minCategoryWidth(text), Math.min(84, textWidth(text) / 2)),
  );
  const wanted = Math.max(MIN_WIDTH, maxOf(widths, 0) + GAP);
  return Math.max(1, Math.ceil(wanted / slotWidth));
}
