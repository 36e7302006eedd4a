/** Pies and rings. */
import { sumOf } from "../../../../shared/index.ts";
import { paletteColor, pointColor } from "../../drawings/index.ts";
import type { PlotProps } from "./axis-chart.tsx";
import { isSelected, labelFormat, partOf } from "./drawing-context.ts";
import { labelOverhang, placePieLabels } from "./pie-labels.ts";
import { plotFrame } from "./plot-frame.ts";

const DEFAULT_HOLE = 50;
/** The smallest share of the available room that the pie itself gets. */
const MIN_SHARE = 0.4;

/**
 * The path of a slice. With an inner radius of 0, it belongs to a pie, and otherwise to a doughnut. Angles are
 * fractions of a full turn, beginning at the top.
 */
function slicePath(cx: number, cy: number, r: number, inner: number, from: number, to: number): string {
  // If an arc ended at its start, it would not be drawn.
  const end = Math.min(to, from + 0.99999);
  const at = (part: number, radius: number) =>
    `${round(cx + Math.sin(part * 2 * Math.PI) * radius)} ${round(cy - Math.cos(part * 2 * Math.PI) * radius)}`;
  const isLarge = end - from > 0.5 ? 1 : 0;
  const outer = `${at(from, r)}A${r} ${r} 0 ${isLarge} 1 ${at(end, r)}`;
  return inner > 0
    ? `M${outer}L${at(end, inner)}A${inner} ${inner} 0 ${isLarge} 0 ${at(from, inner)}Z`
    : `M${round(cx)} ${round(cy)}L${outer}Z`;
}

const round = (value: number) => Math.round(value * 100) / 100;

export function PieChart({ kind, chart, width, height, palette, legendNames, selected }: PlotProps) {
  const [series] = chart.series;
  if (!series) return null;
  const bounds = plotFrame(
    { ...chart, axisTitles: undefined, xAxis: undefined, yAxis: undefined },
    width,
    height,
    legendNames,
  );
  const frame = { ...bounds, left: chart.legend === "left" ? bounds.left : 20, bottom: bounds.bottom + 24 };
  const [cx, cy] = [(frame.left + frame.right) / 2, (frame.top + frame.bottom) / 2];
  const hasLabelsOutside = chart.dataLabels !== undefined && chart.dataLabels !== "none";
  const room = Math.min(frame.right - frame.left, frame.bottom - frame.top) / 2;
  const explosionOf = (at: number) =>
    (series.pointExplosions?.find(({ index }) => index === at)?.pct ?? series.explosionPct ?? 0) / 100;
  const farthest = Math.max(0, ...series.values.map((_, at) => explosionOf(at)));
  const largest = Math.max(4, (room * (hasLabelsOutside ? 0.84 : 0.96)) / (1 + farthest));
  const numbers = series.values.map((value) => Number(value) || 0);
  const values = numbers.map((value) => Math.max(0, value));
  const total = sumOf(values);
  const sized = (r: number) => ({
    cx,
    cy,
    r,
    inner: kind === "doughnut" ? (r * (chart.holeSizePct ?? DEFAULT_HOLE)) / 100 : 0,
    offsets: values.map((_, at) => explosionOf(at) * r),
  });
  const labelsAround = (pie: ReturnType<typeof sized>) =>
    hasLabelsOutside
      ? placePieLabels(
          numbers,
          series.categories,
          total,
          chart.dataLabels,
          chart.dataLabelPosition,
          pie,
          labelFormat(chart),
        )
      : [];
  // Long labels reduce the space for the pie.
  const overhang = labelOverhang(labelsAround(sized(largest)), width);
  const pie = sized(Math.max(largest * MIN_SHARE, largest - overhang));
  const { r, inner, offsets } = pie;
  const labels = labelsAround(pie);
  let turned = 0;
  const slices = values.map((value, at) => {
    const from = turned;
    turned += value / (total || 1);
    const middle = (from + turned) * Math.PI;
    const offset = offsets[at] ?? 0;
    return slicePath(cx + Math.sin(middle) * offset, cy - Math.cos(middle) * offset, r, inner, from, turned);
  });
  return (
    <>
      {slices.map((path, at) => {
        const point = { kind: "point", seriesIndex: 0, pointIndex: at } as const;
        return (
          <path
            // biome-ignore lint/suspicious/noArrayIndexKey: a slice is known by its place
            key={at}
            className={isSelected(selected, point) ? "chart-el-selected" : undefined}
            d={path}
            fill={pointColor(series, at) ?? paletteColor(palette, at)}
            stroke="#ffffff"
            strokeWidth={1.5}
            strokeLinejoin="round"
            {...partOf(point)}
          />
        );
      })}
      {labels.map(({ key, inside, x, y, anchor, lines, leader }) => (
        <g key={key}>
          {leader && <polyline points={leader.map((point) => point.join()).join(" ")} fill="none" stroke="#a6a6a6" />}
          <text className={inside ? "pie-label-inside" : "data-label"} textAnchor={anchor}>
            {lines.map((line, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: lines may be alike
              <tspan key={at} x={x} y={y + 4 + (at - (lines.length - 1) / 2) * 12}>
                {line}
              </tspan>
            ))}
          </text>
        </g>
      ))}
    </>
  );
}
