/** A value axis: gridlines with their values. */
import { maxOf } from "../../../../shared/index.ts";
import type { AxisScale } from "./axis-scale.ts";
import { partOf } from "./drawing-context.ts";
import { heightOf, type PlotFrame, xOfValue } from "./plot-frame.ts";
import { textWidth } from "./texts.ts";

const GRID_COLOR = "#e3e3e3";

interface Props {
  readonly scale: AxisScale;
  readonly frame: PlotFrame;
  readonly format: (value: number) => string;
  readonly gridlines?: boolean | undefined;
  readonly side?: "left" | "right";
  readonly hidden?: boolean | undefined;
}

export function ValueAxis({ scale, frame, format, gridlines = true, side = "left", hidden }: Props) {
  const { min, max } = scale;
  const ticks = scale.ticks.length >= 2 ? scale.ticks : [0, 0.25, 0.5, 0.75, 1].map((part) => min + part * (max - min));
  return (
    <g className="chart-value-axis" {...partOf({ kind: "value-axis" })}>
      {ticks.map((tick, at) => {
        const y = heightOf(tick, scale, frame);
        return (
          <g key={tick}>
            {side === "left" && (gridlines || at === 0) && (
              <line x1={frame.left} x2={frame.right} y1={y} y2={y} stroke={GRID_COLOR} strokeWidth={1} />
            )}
            {!hidden && (
              <text
                className="axis-label"
                x={side === "left" ? frame.left - 4 : frame.right + 4}
                y={y + 4}
                textAnchor={side === "left" ? "end" : "start"}
              >
                {format(tick)}
              </text>
            )}
          </g>
        );
      })}
    </g>
  );
}

interface VerticalTitleProps {
  readonly text: string;
  readonly x: number;
  readonly frame: PlotFrame;
}

/** The title of a vertical axis, which reads upwards. */
export function VerticalTitle({ text, x, frame }: VerticalTitleProps) {
  const middle = (frame.top + frame.bottom) / 2;
  return (
    <text className="axis-title" x={x} y={middle} textAnchor="middle" transform={`rotate(-90 ${x} ${middle})`}>
      {text}
    </text>
  );
}

const BETWEEN_LABELS = 8;
/** The factors by which a round step can grow and stay round. */
const LONGER_STEPS = [1, 2, 4, 5, 10, 20];

/** Thins out ticks until their texts fit side by side. Zero stays among them. */
export function ticksWithRoom(ticks: readonly number[], width: number, format: (value: number) => string): number[] {
  const widest = maxOf(
    ticks.map((tick) => textWidth(format(tick))),
    0,
  );
  const wanted = ((widest + BETWEEN_LABELS) * (ticks.length - 1)) / width;
  const stride = LONGER_STEPS.find((step) => step >= wanted) ?? ticks.length;
  const zero = Math.max(0, ticks.indexOf(0));
  return ticks.filter((_, at) => (at - zero) % stride === 0);
}

/** The value axis of horizontal bars, whose values run from left to right. */
export function HorizontalValueAxis({ scale, frame, format, gridlines = true, hidden }: Props) {
  const ticks = hidden ? scale.ticks : ticksWithRoom(scale.ticks, frame.right - frame.left, format);
  return (
    <g className="chart-value-axis" {...partOf({ kind: "value-axis" })}>
      {ticks.map((tick, at) => {
        const x = xOfValue(tick, scale, frame);
        return (
          <g key={tick}>
            {(gridlines || at === 0) && (
              <line x1={x} x2={x} y1={frame.top} y2={frame.bottom} stroke={GRID_COLOR} strokeWidth={1} />
            )}
            {!hidden && (
              <text className="axis-label" x={x} y={frame.bottom + 18} textAnchor="middle">
                {format(tick)}
              </text>
            )}
          </g>
        );
      })}
    </g>
  );
}
