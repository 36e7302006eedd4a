/** Columns, lines and areas over a row of categories. */
import { Fragment } from "react";
import { clamp, maxOf } from "../../../../shared/index.ts";
import type { ChartSummary } from "../../../../shared/workbook/index.ts";
import { type ChartKind, plotsOfSeries, pointColor, seriesColor, seriesOnSecondAxis } from "../../drawings/index.ts";
import { type AxisScale, scaleAround } from "./axis-scale.ts";
import { CategoryLabel, categoryNames, labelStride } from "./category-label.tsx";
import {
  DataLabels,
  isStacked,
  type Mark,
  markAt,
  positionAtBars,
  positionAtPoints,
  positionInAreas,
} from "./data-labels.tsx";
import { DataTable } from "./data-table.tsx";
import { axisFormat, type ChartDrawingProps, isSelected, partOf } from "./drawing-context.ts";
import { ErrorBars, errorsOf } from "./error-bars.tsx";
import { unbroken } from "./gaps.ts";
import { InPlot } from "./in-plot.tsx";
import { AXIS_TITLE, heightOf, type PlotFrame, plotFrame } from "./plot-frame.ts";
import { Ranges } from "./ranges.tsx";
import { endsOf, type Spans, stackValues } from "./stacking.ts";
import { textWidth } from "./texts.ts";
import { TrendLine } from "./trend-line.tsx";
import { ValueAxis, VerticalTitle } from "./value-axis.tsx";

export interface PlotProps extends ChartDrawingProps {
  readonly kind: ChartKind;
  readonly legendNames: readonly string[];
}

const DEFAULT_GAP = 150;
const percent = (value: number) => `${Math.round(value * 100)}%`;

/** The minimum width of the axis on the right. */
const SECOND_ROOM = 36;

export function scaleOf(chart: ChartSummary, spans: readonly Spans[], axis = chart.yAxis): AxisScale {
  const { min, max } = chart.valueAxis ?? {};
  const { majorUnit, logBase, reversed } = axis ?? {};
  return scaleAround(endsOf(spans), { min, max, majorUnit, logBase, reversed });
}

const widestTick = ({ ticks }: AxisScale, format: (value: number) => string) =>
  maxOf(
    ticks.map((tick) => textWidth(format(tick))),
    0,
  );

export function AxisChart({ kind, chart, width, height, palette, legendNames, selected }: PlotProps) {
  const { series, grouping } = chart;
  const plots = plotsOfSeries(chart);
  const second = seriesOnSecondAxis(chart);
  // In a combined chart, lines aren't stacked.
  const isAlone = (at: number) => kind === "combo" && plots[at] === "line";
  const [stacked, secondStacked] = [false, true].map((isSecond) =>
    stackValues(
      series.map(({ values }, at) => (!isAlone(at) && second.has(at) === isSecond ? values : [])),
      grouping,
    ),
  );
  const spans = series.map(
    ({ values }, at) =>
      (isAlone(at) ? stackValues([values], undefined)[0] : (second.has(at) ? secondStacked : stacked)?.[at]) ?? [],
  );
  const errors = series.map((one, at) => errorsOf(chart, one, spans[at]));
  const spansOn = (isSecond: boolean) =>
    spans.flatMap((own, at) =>
      second.has(at) === isSecond ? [own, ...(errors[at] ?? []).map((error) => error.spans)] : [],
    );
  const scale = scaleOf(chart, spansOn(false));
  const secondScale = scaleAround(endsOf(spansOn(true)), chart.secondaryYAxis ?? {});
  const formatOf = (isSecond: boolean) => {
    const measured = [...series.keys()].filter((at) => second.has(at) === isSecond);
    if (grouping === "percentStacked" && !measured.every(isAlone)) return percent;
    const yAxis = isSecond ? chart.secondaryYAxis : chart.yAxis;
    return axisFormat({ ...chart, yAxis, series: measured.flatMap((at) => series[at] ?? []) });
  };
  const [format, secondFormat] = [formatOf(false), formatOf(true)];
  const whole = plotFrame(chart, width, height, legendNames, widestTick(scale, format));
  const secondTitle = second.size > 0 ? chart.secondaryYAxis?.title : undefined;
  const secondLabels = second.size > 0 ? Math.max(SECOND_ROOM, widestTick(secondScale, secondFormat)) : 0;
  const secondRoom = secondLabels + (secondTitle ? AXIS_TITLE : 0);
  const frame = { ...whole, right: Math.max(whole.left + 10, whole.right - secondRoom) };
  const texts = categoryNames(chart);
  const slotWidth = (frame.right - frame.left) / texts.length;
  const stride = labelStride(texts, slotWidth);
  const centerOf = (index: number) => frame.left + (index + 0.5) * slotWidth;
  const drawnAs = (plot: (typeof plots)[number]) => [...series.keys()].filter((at) => plots[at] === plot);
  // Hidden series take no space.
  const columns = drawnAs("bar").filter((at) => series[at]?.values.length);
  const slotOf = (at: number) => {
    const beside = columns.filter((other) => second.has(other) === second.has(at));
    return columnSlot(chart, slotWidth, beside.length, beside.indexOf(at));
  };
  const middleOf = (at: number) => {
    const { width: thickness, offset } = columns.includes(at) ? slotOf(at) : { width: 0, offset: 0 };
    return offset + thickness / 2;
  };
  const scaleFor = (at: number) => (second.has(at) ? secondScale : scale);
  const markOf = (at: number, place: number): Mark | undefined => {
    const span = spans[at]?.[place];
    const pointOf = (value: number) =>
      [centerOf(place) + middleOf(at), clamp(heightOf(value, scaleFor(at), frame), frame.top, frame.bottom)] as const;
    if (!span) return undefined;
    return plots[at] === "line" ? markAt(pointOf(span.to)) : [pointOf(span.from), pointOf(span.to)];
  };
  const propsOf = (at: number) => ({
    chart,
    frame,
    selected,
    centerOf,
    index: at,
    spans: spans[at] ?? [],
    scale: scaleFor(at),
    color: seriesColor(series[at] ?? NO_SERIES, palette, at),
  });
  return (
    <>
      <ValueAxis scale={scale} frame={frame} format={format} gridlines={chart.gridlines} hidden={chart.yAxis?.hidden} />
      {second.size > 0 && <ValueAxis scale={secondScale} frame={frame} format={secondFormat} side="right" />}
      {secondTitle && <VerticalTitle text={secondTitle} x={whole.right + 2} frame={frame} />}
      {drawnAs("area").map((at) => (
        <Line key={at} {...propsOf(at)} isArea />
      ))}
      {columns.map((at) => (
        <Columns key={at} {...propsOf(at)} slot={slotOf(at)} />
      ))}
      {chart.ranges && (
        <InPlot frame={frame}>
          <Ranges
            ranges={chart.ranges}
            lines={drawnAs("line").map((at) => spans[at]?.map((span) => span?.to) ?? [])}
            width={slotWidth / (1 + (chart.gapWidthPct ?? DEFAULT_GAP) / 100)}
            centerOf={centerOf}
            heightAt={(value) => heightOf(value, scale, frame)}
          />
        </InPlot>
      )}
      {drawnAs("line").map((at) => (
        <Line key={at} {...propsOf(at)} />
      ))}
      {series.map((_, at) => (
        <DataLabels
          // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
          key={at}
          chart={chart}
          selected={selected}
          index={at}
          positionOf={LABEL_POSITIONS[plots[at] ?? "bar"]}
          markOf={(place) => markOf(at, place)}
        />
      ))}
      <InPlot frame={frame}>
        {series.map((one, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
          <Fragment key={index}>
            <TrendLine
              series={one}
              pointAt={(place, value) => [centerOf(place - 1), heightOf(value, scaleFor(index), frame)]}
              color={seriesColor(one, palette, index)}
            />
            <ErrorBars
              errors={errors[index]}
              pointAt={(at, value) => [centerOf(at) + middleOf(index), heightOf(value, scaleFor(index), frame)]}
            />
          </Fragment>
        ))}
      </InPlot>
      {chart.dataTable && (
        <DataTable chart={chart} frame={frame} palette={palette} categories={texts} names={legendNames} />
      )}
      {!chart.dataTable &&
        !chart.xAxis?.hidden &&
        texts.map((text, at) => (
          <CategoryLabel
            // biome-ignore lint/suspicious/noArrayIndexKey: a category is known by its place
            key={at}
            text={text}
            index={at}
            slotWidth={slotWidth}
            stride={stride}
            frame={frame}
          />
        ))}
    </>
  );
}

const LABEL_POSITIONS = { bar: positionAtBars, line: positionAtPoints, area: positionInAreas };
const NO_SERIES = { name: "", values: [], categories: [] };

/** The width of a column, and its offset from the middle of its category. */
export function columnSlot(chart: ChartSummary, slotWidth: number, count: number, place: number) {
  const beside = isStacked(chart) ? 1 : count;
  const width = slotWidth / (beside + (chart.gapWidthPct ?? DEFAULT_GAP) / 100);
  return { width, offset: isStacked(chart) ? -width / 2 : (place - count / 2) * width };
}

interface SeriesProps extends Pick<ChartDrawingProps, "selected"> {
  readonly chart: ChartSummary;
  readonly frame: PlotFrame;
  readonly index: number;
  readonly spans: Spans;
  readonly scale: AxisScale;
  readonly color: string;
  readonly centerOf: (index: number) => number;
}

function Columns({ slot, ...props }: SeriesProps & { readonly slot: { width: number; offset: number } }) {
  const { chart, frame, index, spans, scale, color, centerOf, selected } = props;
  const series = chart.series[index];
  const yOf = (value: number) => clamp(heightOf(value, scale, frame), frame.top, frame.bottom);
  const element = { kind: "series", seriesIndex: index } as const;
  return (
    <g className={isSelected(selected, element) ? "chart-el-selected" : undefined} {...partOf(element)}>
      {spans.map((span, at) => {
        if (!span) return null;
        const [start, end] = [yOf(span.from), yOf(span.to)];
        const x = centerOf(at) + slot.offset;
        const point = { kind: "point", seriesIndex: index, pointIndex: at } as const;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a point is known by its place
          <g key={at}>
            <rect
              className={isSelected(selected, point) ? "chart-el-selected" : undefined}
              x={x}
              y={Math.min(start, end)}
              width={Math.max(slot.width, 0.5)}
              height={Math.abs(end - start)}
              fill={(series && pointColor(series, at)) ?? color}
              {...partOf(point)}
            />
          </g>
        );
      })}
    </g>
  );
}

type Point = readonly [x: number, y: number];

const MAX_MARKERS = 60;

/** A path through all points. Curves are used if the line is smooth. */
export function linePath(points: readonly Point[], isSmooth: boolean): string {
  const at = (index: number) => points[Math.min(Math.max(index, 0), points.length - 1)] ?? [0, 0];
  return points
    .map(([x, y], index) => {
      if (index === 0) return `M${x} ${y}`;
      if (!isSmooth) return `L${x} ${y}`;
      const [before, from, after] = [at(index - 2), at(index - 1), at(index + 1)];
      const first = [from[0] + (x - before[0]) / 6, from[1] + (y - before[1]) / 6];
      const second = [x - (after[0] - from[0]) / 6, y - (after[1] - from[1]) / 6];
      return `C${first.join(" ")} ${second.join(" ")} ${x} ${y}`;
    })
    .join("");
}

function Line({ isArea = false, ...props }: SeriesProps & { readonly isArea?: boolean }) {
  const { chart, frame, index, spans, scale, color, centerOf, selected } = props;
  const series = chart.series[index];
  const yOf = (value: number) => clamp(heightOf(value, scale, frame), frame.top, frame.bottom);
  const stretches = unbroken(series?.values ?? [], (at) => {
    const { from, to } = spans[at] ?? { from: 0, to: 0 };
    return { at, point: [centerOf(at), yOf(to)] as Point, ground: [centerOf(at), yOf(from)] as Point };
  });
  const points = stretches.flat();
  const element = { kind: "series", seriesIndex: index } as const;
  const hasMarkers =
    !isArea && series?.marker !== undefined && series.marker !== "none" && points.length <= MAX_MARKERS;
  // A single point between two gaps has no line, so it is drawn as a dot.
  const dots = hasMarkers ? points : stretches.flatMap((stretch) => (!isArea && stretch.length === 1 ? stretch : []));
  const paths = stretches.map((stretch) => {
    const line = linePath(
      stretch.map(({ point }) => point),
      series?.smooth === true,
    );
    const ground = stretch.map((one) => one.ground.join(" ")).reverse();
    return isArea ? `${line}L${ground.join("L")}Z` : line;
  });
  const path = paths.join("");
  return (
    <g className={isSelected(selected, element) ? "chart-el-selected" : undefined} {...partOf(element)}>
      {isArea ? (
        <path d={path} fill={color} fillOpacity={0.85} />
      ) : (
        <>
          {/* An invisible wider line, so that clicks beside the thin one also select it. */}
          <path d={path} fill="none" stroke="transparent" strokeWidth={10} />
          {series?.lineColor !== "none" && (
            <path d={path} fill="none" stroke={color} strokeWidth={2.25} strokeLinejoin="round" strokeLinecap="round" />
          )}
        </>
      )}
      {dots.map(({ at, point: [x, y] }) => (
        <circle key={at} cx={x} cy={y} r={3} fill={color} />
      ))}
    </g>
  );
}
