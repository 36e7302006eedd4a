/** Scatter and bubble charts, which have numbers on both axes. */
import { Fragment } from "react";
import { fmtDataLabel } from "../../../../ooxml/charts/portable.ts";
import { maxOf } from "../../../../shared/index.ts";
import type { ChartSeries, ChartSummary } from "../../../../shared/workbook/index.ts";
import { pointColor, seriesColor } from "../../drawings/index.ts";
import { linePath, type PlotProps } from "./axis-chart.tsx";
import { scaleNearValues } from "./axis-scale.ts";
import { DataLabels, markAt } from "./data-labels.tsx";
import { axisFormat, isSelected, partOf } from "./drawing-context.ts";
import { ErrorBars, errorSpans } from "./error-bars.tsx";
import { numbersIn, unbroken } from "./gaps.ts";
import { InPlot } from "./in-plot.tsx";
import { heightOf, type PlotFrame, plotFrame, xOfValue } from "./plot-frame.ts";
import { endsOf } from "./stacking.ts";
import { textWidth } from "./texts.ts";
import { trendReach } from "./trend-curve.ts";
import { TrendLine } from "./trend-line.tsx";
import { HorizontalValueAxis, ValueAxis } from "./value-axis.tsx";

/** The horizontal values of a series: its categories, or 1, 2, 3… where those aren't numbers. */
function placesOf({ categories, values }: ChartSeries): number[] {
  const numbers = values.map((_, at) => Number(categories[at] || Number.NaN));
  const isKnown = (place: number, at: number) => Number.isFinite(place) || typeof values[at] !== "number";
  return numbers.every(isKnown) ? numbers : numbers.map((_, at) => at + 1);
}

const DOT = 4;

/** The radii of bubbles. The largest one takes a quarter of the plot. Absent for a size that isn't shown. */
function radiiOf({ series, bubbleScale = 100 }: ChartSummary, { left, right, top, bottom }: PlotFrame) {
  const sizesOf = ({ bubbleSizes, furtherValues = [] }: ChartSeries) =>
    bubbleSizes === undefined ? undefined : (furtherValues[bubbleSizes] ?? []);
  const largest = maxOf(
    series.flatMap((one) => numbersIn(sizesOf(one) ?? [])),
    0,
  );
  const most = (Math.min(right - left, bottom - top) / 8) * (bubbleScale / 100);
  return series.map((one) => {
    const sizes = sizesOf(one);
    return (at: number) => {
      const size = Number(sizes?.[at]);
      if (!sizes) return DOT;
      // The bubble's area is proportional to its size.
      return size > 0 ? most * Math.sqrt(size / largest) : undefined;
    };
  });
}

export function ScatterChart({ chart, width, height, palette, legendNames, selected }: PlotProps) {
  const series = chart.series.map((one) => {
    const places = placesOf(one);
    const errorsAlong = (direction: "x" | "y", values: ChartSeries["values"]) =>
      (one.errorBars ?? [])
        .filter((bars) => bars.direction === direction)
        .map((bars) => ({ bars, spans: errorSpans(bars, one, values) }));
    const known = places.map((place) => (Number.isFinite(place) ? place : null));
    const reach = one.trendline === undefined ? [] : trendReach(numbersIn(known), one.trend);
    return { ...one, places, reach, horizontal: errorsAlong("x", known), vertical: errorsAlong("y", one.values) };
  });
  const scaleFor = (numbers: readonly number[], axis: typeof chart.xAxis) =>
    scaleNearValues(numbers.filter(Number.isFinite), { ...axis });
  const across = scaleFor(
    series.flatMap(({ places, reach, horizontal }) => [
      ...places,
      ...reach,
      ...endsOf(horizontal.map(({ spans }) => spans)),
    ]),
    chart.xAxis,
  );
  const up = scaleFor(
    series.flatMap(({ values, vertical }) => [...numbersIn(values), ...endsOf(vertical.map(({ spans }) => spans))]),
    { ...(chart.yAxis ?? { majorGridlines: true, hidden: false }), ...chart.valueAxis },
  );
  const format = axisFormat(chart);
  const tickWidth = maxOf(
    up.ticks.map((tick) => textWidth(format(tick))),
    0,
  );
  const frame = plotFrame(chart, width, height, legendNames, tickWidth);
  const xOf = (value: number) => xOfValue(value, across, frame);
  const yOf = (value: number) => heightOf(value, up, frame);
  const radii = radiiOf(chart, frame);
  const hasLines = /line|smooth/i.test(chart.scatterStyle ?? "");
  return (
    <>
      <ValueAxis scale={up} frame={frame} format={format} gridlines={chart.gridlines} />
      <HorizontalValueAxis
        scale={across}
        frame={frame}
        format={(place) => fmtDataLabel(place, chart.xAxis?.numFmt ?? chart.series[0]?.categoryFormat)}
        gridlines={chart.xAxis?.majorGridlines ?? false}
      />
      {series.map((one, index) => {
        const color = seriesColor(one, palette, index);
        const element = { kind: "series", seriesIndex: index } as const;
        const lines = unbroken(one.values, (at, value) => [xOf(one.places[at] ?? 0), yOf(value)] as const);
        return (
          <g
            // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
            key={index}
            className={isSelected(selected, element) ? "chart-el-selected" : undefined}
            {...partOf(element)}
          >
            {hasLines && one.lineColor !== "none" && (
              <path
                d={lines.map((points) => linePath(points, one.smooth === true)).join("")}
                fill="none"
                stroke={color}
                strokeWidth={2}
              />
            )}
            {one.marker !== "none" &&
              one.values.map(
                (value, at) =>
                  typeof value === "number" && (
                    <circle
                      // biome-ignore lint/suspicious/noArrayIndexKey: a point is known by its place
                      key={at}
                      cx={xOf(one.places[at] ?? 0)}
                      cy={yOf(value)}
                      r={radii[index]?.(at)}
                      fill={pointColor(one, at) ?? color}
                      fillOpacity={one.bubbleSizes === undefined ? undefined : 0.75}
                    />
                  ),
              )}
          </g>
        );
      })}
      {series.map((one, index) => (
        <DataLabels
          // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
          key={index}
          chart={chart}
          selected={selected}
          index={index}
          markOf={(at) => markAt([xOf(one.places[at] ?? 0), yOf(Number(one.values[at]))])}
        />
      ))}
      <InPlot frame={frame}>
        {series.map((one, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
          <Fragment key={index}>
            <TrendLine
              series={one}
              places={one.places}
              pointAt={(place, value) => [xOf(place), yOf(value)]}
              color={seriesColor(one, palette, index)}
            />
            <ErrorBars errors={one.vertical} pointAt={(at, value) => [xOf(one.places[at] ?? 0), yOf(value)]} />
            <ErrorBars
              errors={one.horizontal}
              pointAt={(at, value) => [xOf(value), yOf(Number(one.values[at]))]}
              isHorizontal
            />
          </Fragment>
        ))}
      </InPlot>
    </>
  );
}
