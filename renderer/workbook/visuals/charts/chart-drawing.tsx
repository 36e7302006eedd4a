/** A chart as an SVG picture of its own size. */
import { fmtDataLabel } from "../../../../ooxml/charts/portable.ts";
import type { ChartSeries, ChartSummary } from "../../../../shared/workbook/index.ts";
import { classNames } from "../../../ui-kit/index.ts";
import {
  isDeleted,
  isRoundKind,
  kindOfChart,
  nameOfSeries,
  paletteColor,
  pointColor,
  seriesColor,
} from "../../drawings/index.ts";
import { t } from "../texts.ts";
import { AxisChart } from "./axis-chart.tsx";
import { BarChart } from "./bar-chart.tsx";
import { type ChartDrawingProps, partOf } from "./drawing-context.ts";
import { withBlanks } from "./gaps.ts";
import { Legend, type LegendEntry } from "./legend.tsx";
import { PieChart } from "./pie-chart.tsx";
import { plotFrame } from "./plot-frame.ts";
import { RadarChart } from "./radar-chart.tsx";
import { ScatterChart } from "./scatter-chart.tsx";
import { cutText } from "./texts.ts";
import { VerticalTitle } from "./value-axis.tsx";

function legendEntries({ chart, palette }: ChartDrawingProps): LegendEntry[] {
  const [first] = chart.series;
  if (first && isRoundKind(kindOfChart(chart)))
    return first.values.map((_, at) => ({
      name: first.categories[at] ?? String(at + 1),
      color: pointColor(first, at) ?? paletteColor(palette, at),
    }));
  return chart.series.flatMap((series, at) =>
    series.values.length === 0
      ? []
      : { name: series.name || nameOfSeries(at), color: seriesColor(series, palette, at) },
  );
}

const PLOTS = { bar: BarChart, pie: PieChart, doughnut: PieChart, scatter: ScatterChart, radar: RadarChart } as const;

/** Puts the names of outer levels before the categories'. The file may give a group's name only at its first item. */
function withAllLevels(series: ChartSeries): ChartSeries {
  const { categories, outerCategories = [] } = series;
  if (outerCategories.length === 0) return series;
  const groupAt = (level: readonly string[], at: number) => level[at] || level.slice(0, at).findLast(Boolean);
  const names = categories.map((name, at) => {
    const groups = outerCategories.map((level) => (name ? groupAt(level, at) : level[at])).reverse();
    return [...groups, name].filter(Boolean).join(" ");
  });
  return { ...series, categories: names };
}

/** Formats categories that are numbers, such as dates, in the number format of their cells. */
function withFormattedCategories(chart: ChartSummary): ChartSummary {
  const series = chart.series.map(withAllLevels).map((one) => {
    const code = chart.categoryAxisFormat ?? one.categoryFormat;
    if (!code || code === "General") return one;
    const categories = one.categories.map((text) =>
      text.trim() === "" || Number.isNaN(Number(text)) ? text : fmtDataLabel(Number(text), code),
    );
    return { ...one, categories };
  });
  return { ...chart, series };
}

/** Leaves out the cached values of cells that have been deleted. */
function withoutDeleted(chart: ChartSummary): ChartSummary {
  const series = chart.series.map((one) => (isDeleted(one.valuesRef) ? { ...one, values: [] } : one));
  return { ...chart, series };
}

export function ChartDrawing({ chart: given, ...rest }: ChartDrawingProps) {
  const stored = withoutDeleted(given);
  const kind = kindOfChart(stored);
  const Plot = kind in PLOTS ? PLOTS[kind as keyof typeof PLOTS] : AxisChart;
  const formatted = withBlanks(kind === "scatter" ? stored : withFormattedCategories(stored));
  const chart = Plot === AxisChart ? formatted : { ...formatted, dataTable: undefined };
  const props = { ...rest, chart };
  const { width, height, selected } = props;
  const entries = legendEntries(props);
  const legendNames = entries.map(({ name }) => cutText(name, 18));
  const frame = plotFrame(chart, width, height, legendNames);
  return (
    <svg className="chart-drawing" width={width} height={height} viewBox={`0 0 ${width} ${height}`} aria-hidden="true">
      {chart.title && (
        <text
          className={classNames("chart-title", selected?.kind === "title" && "chart-el-selected")}
          x={width / 2}
          y={26}
          textAnchor="middle"
          style={{
            fontWeight: chart.titleStyle?.bold ? 600 : undefined,
            fontSize: chart.titleStyle?.size && `${Math.min((chart.titleStyle.size * 4) / 3, 24)}px`,
            fill: chart.titleStyle?.color,
          }}
          {...partOf({ kind: "title" })}
        >
          {cutText(chart.title, Math.max(8, Math.floor(width / 9)))}
        </text>
      )}
      {chart.series.length > 0 && <Plot {...props} kind={kind} legendNames={legendNames} />}
      {!isRoundKind(kind) && <AxisTitles {...props} frame={frame} />}
      <Legend
        entries={entries}
        more={isRoundKind(kind) ? t.moreSlices : t.appMoreSeries}
        side={chart.legend}
        frame={frame}
        selected={selected}
      />
    </svg>
  );
}

function AxisTitles({ chart, frame }: ChartDrawingProps & { readonly frame: ReturnType<typeof plotFrame> }) {
  // Horizontal bars have their categories along the left.
  const isHorizontal = kindOfChart(chart) === "bar";
  const { category, value } = chart.axisTitles ?? {};
  const [below, beside] = isHorizontal ? [value, category] : [category, value];
  return (
    <>
      {below && (
        <text
          className="axis-title"
          x={(frame.left + frame.right) / 2}
          y={frame.bottom + Math.max(38, frame.labels - 2)}
          textAnchor="middle"
          {...partOf({ kind: isHorizontal ? "value-axis" : "category-axis" })}
        >
          {below}
        </text>
      )}
      {beside && (
        <g {...partOf({ kind: isHorizontal ? "category-axis" : "value-axis" })}>
          <VerticalTitle text={beside} x={14} frame={frame} />
        </g>
      )}
    </>
  );
}
