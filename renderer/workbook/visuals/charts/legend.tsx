import type { ChartSummary } from "../../../../shared/workbook/index.ts";
import { classNames } from "../../../ui-kit/index.ts";
import { type ChartDrawingProps, partOf } from "./drawing-context.ts";
import { legendWidth, type PlotFrame } from "./plot-frame.ts";
import { cutText, textWidth } from "./texts.ts";

const MAX_ENTRIES = 8;
const MAX_CHARACTERS = 18;
const LINE = 18;
const SWATCH = 10;
const GAP = 14;

export interface LegendEntry {
  readonly name: string;
  readonly color: string;
}

interface Props extends Pick<ChartDrawingProps, "selected"> {
  readonly entries: readonly LegendEntry[];
  /** The text for entries that don't fit. */
  readonly more: (rest: { readonly n: number }) => string;
  readonly side: ChartSummary["legend"];
  readonly frame: PlotFrame;
}

export function Legend({ entries, more, side, frame, selected }: Props) {
  if (!side || side === "none" || entries.length === 0) return null;
  const shown = entries
    .slice(0, MAX_ENTRIES)
    .map(({ name, color }) => ({ name: cutText(name, MAX_CHARACTERS), color }));
  const rest = entries.length - shown.length;
  const items = rest > 0 ? [...shown, { name: more({ n: rest }), color: "none" }] : shown;
  const places = side === "left" || side === "right" ? column(items, side, frame) : row(items, side, frame);
  return (
    <g
      className={classNames("chart-legend", selected?.kind === "legend" && "chart-el-selected")}
      {...partOf({ kind: "legend" })}
    >
      {items.map(({ name, color }, at) => {
        const { x, y } = places[at] ?? { x: 0, y: 0 };
        return (
          // Names may not be unique, and the order of the entries doesn't change.
          // biome-ignore lint/suspicious/noArrayIndexKey: see above
          <g key={at}>
            <rect x={x} y={y - SWATCH + 1} width={SWATCH} height={SWATCH} rx={1} fill={color} />
            <text className="axis-label" x={x + SWATCH + 5} y={y}>
              {name}
            </text>
          </g>
        );
      })}
    </g>
  );
}

type Places = readonly { readonly x: number; readonly y: number }[];

function column(items: readonly LegendEntry[], side: "left" | "right", { width, top, bottom }: PlotFrame): Places {
  const room = legendWidth(items.map(({ name }) => name));
  const x = side === "left" ? 10 : Math.max(width - room - 8, width * (2 / 3));
  const first = (top + bottom) / 2 - ((items.length - 1) * LINE) / 2 + 4;
  return items.map((_, at) => ({ x, y: first + at * LINE }));
}

function row(items: readonly LegendEntry[], side: "top" | "bottom", { width, top, height }: PlotFrame): Places {
  const widths = items.map(({ name }) => SWATCH + 5 + textWidth(name) + GAP);
  const total = widths.reduce((sum, one) => sum + one, -GAP);
  let x = Math.max(8, (width - total) / 2);
  const y = side === "top" ? top - 12 : height - 10;
  return widths.map((one) => {
    const place = { x, y };
    x += one;
    return place;
  });
}
