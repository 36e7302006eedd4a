/** Values on spokes around a centre. */
import { maxOf } from "../../../../shared/index.ts";
import { seriesColor } from "../../drawings/index.ts";
import { linePath, type PlotProps } from "./axis-chart.tsx";
import { scaleValueAxis, shareOf } from "./axis-scale.ts";
import { DataLabels, markAt } from "./data-labels.tsx";
import { axisFormat, isSelected, partOf } from "./drawing-context.ts";
import { numbersIn, unbroken } from "./gaps.ts";
import { plotFrame } from "./plot-frame.ts";
import { cutText } from "./texts.ts";

const MAX_CHARACTERS = 12;

export function RadarChart({ chart, width, height, palette, legendNames, selected }: PlotProps) {
  const { series } = chart;
  const frame = plotFrame(chart, width, height, legendNames);
  const count = maxOf(
    series.map((one) => one.values.length),
    3,
  );
  const values = series.flatMap((one) => numbersIn(one.values));
  const scale = scaleValueAxis([0, ...values], { majorUnit: chart.yAxis?.majorUnit, ...chart.valueAxis });
  const [cx, cy] = [(frame.left + frame.right) / 2, (frame.top + frame.bottom) / 2 + 8];
  const r = Math.max(10, Math.min(frame.right - frame.left, frame.bottom - frame.top) / 2 - 8);
  const at = (spoke: number, part: number): readonly [number, number] => [
    cx + Math.sin((spoke / count) * 2 * Math.PI) * r * part,
    cy - Math.cos((spoke / count) * 2 * Math.PI) * r * part,
  ];
  const ring = (part: number) => Array.from({ length: count }, (_, spoke) => at(spoke, part).join()).join(" ");
  const categories = series.find((one) => one.categories.length > 0)?.categories ?? [];
  const format = axisFormat(chart);
  return (
    <>
      <g className="chart-value-axis" {...partOf({ kind: "value-axis" })}>
        {scale.ticks.map((tick) => (
          <g key={tick}>
            <polygon points={ring(shareOf(tick, scale))} fill="none" stroke="#e3e3e3" />
            <text className="axis-label" x={cx - 4} y={cy - r * shareOf(tick, scale) + 4} textAnchor="end">
              {format(tick)}
            </text>
          </g>
        ))}
      </g>
      {Array.from({ length: count }, (_, spoke) => {
        const [x, y] = at(spoke, 1 + 12 / r);
        const side = Math.abs(x - cx) < 4 ? "middle" : x > cx ? "start" : "end";
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a category is known by its place
          <text key={spoke} className="axis-label" x={x} y={y + 4} textAnchor={side}>
            {cutText(categories[spoke] ?? String(spoke + 1), MAX_CHARACTERS)}
          </text>
        );
      })}
      {series.map((one, index) => {
        const element = { kind: "series", seriesIndex: index } as const;
        // A closed path through all points.
        const first = one.values.findIndex((value) => typeof value === "number");
        const ring = first < 0 ? [] : [...one.values.slice(first), ...one.values.slice(0, first + 1)];
        const lines = unbroken(ring, (spoke, value) => at((spoke + first) % one.values.length, shareOf(value, scale)));
        return (
          <path
            // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
            key={index}
            className={isSelected(selected, element) ? "chart-el-selected" : undefined}
            d={lines.map((points) => linePath(points, false)).join("")}
            {...(chart.radarStyle === "filled"
              ? { fill: seriesColor(one, palette, index), fillOpacity: 0.6 }
              : { fill: "none" })}
            stroke={seriesColor(one, palette, index)}
            strokeWidth={2.25}
            strokeLinejoin="round"
            strokeLinecap="round"
            {...partOf(element)}
          />
        );
      })}
      {series.map((one, index) => (
        <DataLabels
          // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
          key={index}
          chart={chart}
          selected={selected}
          index={index}
          markOf={(spoke) => markAt(at(spoke, shareOf(Number(one.values[spoke]), scale)))}
        />
      ))}
    </>
  );
}
