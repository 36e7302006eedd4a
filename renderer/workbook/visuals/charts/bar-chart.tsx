/** Horizontal bars, with the first category at the bottom unless the chart reverses them. */
import { Fragment } from "react";
import { clamp, maxOf } from "../../../../shared/index.ts";
import { pointColor, seriesColor } from "../../drawings/index.ts";
import { columnSlot, type PlotProps, scaleOf } from "./axis-chart.tsx";
import { categoryNames } from "./category-label.tsx";
import { DataLabels, positionAtBars } from "./data-labels.tsx";
import { axisFormat, isSelected, partOf } from "./drawing-context.ts";
import { ErrorBars, errorsOf } from "./error-bars.tsx";
import { InPlot } from "./in-plot.tsx";
import { plotFrame, xOfValue } from "./plot-frame.ts";
import { stackValues } from "./stacking.ts";
import { cutText, textWidth } from "./texts.ts";
import { TrendLine } from "./trend-line.tsx";
import { HorizontalValueAxis } from "./value-axis.tsx";

const MAX_CHARACTERS = 16;

export function BarChart({ chart, width, height, palette, legendNames, selected }: PlotProps) {
  const { series, grouping } = chart;
  const spans = stackValues(
    series.map(({ values }) => values),
    grouping,
  );
  const errors = series.map((one, at) => errorsOf(chart, one, spans[at]));
  // The value axis is at the bottom, so it has the settings of the horizontal axis.
  const scale = scaleOf(chart, [...spans, ...errors.flat().map((error) => error.spans)], chart.xAxis);
  // Hidden series take no space.
  const drawn = series.flatMap(({ values }, at) => (values.length > 0 ? [at] : []));
  const texts = categoryNames(chart).map((name) => cutText(name, MAX_CHARACTERS));
  const frame = plotFrame(chart, width, height, legendNames, Math.min(maxOf(texts.map(textWidth), 0), width / 3));
  const slot = (frame.bottom - frame.top) / texts.length;
  const stride = Math.max(1, Math.ceil(13 / slot));
  const xOf = (value: number) => clamp(xOfValue(value, scale, frame), frame.left, frame.right);
  const centerOf = (at: number) =>
    chart.categoriesReversed ? frame.top + (at + 0.5) * slot : frame.bottom - (at + 0.5) * slot;
  const placeOf = (index: number) =>
    chart.categoriesReversed ? drawn.indexOf(index) : drawn.length - 1 - drawn.indexOf(index);
  const slotOf = (index: number) => columnSlot(chart, slot, drawn.length, placeOf(index));
  const format =
    grouping === "percentStacked"
      ? (value: number) => `${Math.round(value * 100)}%`
      : axisFormat({ ...chart, yAxis: chart.xAxis });
  return (
    <>
      <HorizontalValueAxis
        scale={scale}
        frame={frame}
        format={format}
        gridlines={chart.gridlines}
        hidden={chart.xAxis?.hidden}
      />
      {spans.map((ofSeries, index) => {
        const { width: thickness, offset } = slotOf(index);
        const one = series[index];
        const element = { kind: "series", seriesIndex: index } as const;
        return (
          <g
            // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
            key={index}
            className={isSelected(selected, element) ? "chart-el-selected" : undefined}
            {...partOf(element)}
          >
            {ofSeries.map((span, at) => {
              if (!span) return null;
              const [start, end] = [xOf(span.from), xOf(span.to)];
              const y = centerOf(at) + offset;
              return (
                <rect
                  // biome-ignore lint/suspicious/noArrayIndexKey: a point is known by its place
                  key={at}
                  x={Math.min(start, end)}
                  y={y}
                  width={Math.abs(end - start)}
                  height={Math.max(thickness, 0.5)}
                  fill={(one && pointColor(one, at)) ?? (one ? seriesColor(one, palette, index) : undefined)}
                />
              );
            })}
          </g>
        );
      })}
      {spans.map((ofSeries, index) => (
        <DataLabels
          // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
          key={index}
          chart={chart}
          selected={selected}
          index={index}
          positionOf={positionAtBars}
          markOf={(at) => {
            const { width: thickness, offset } = slotOf(index);
            const [span, y] = [ofSeries[at], centerOf(at) + offset + thickness / 2];
            return (
              span && [
                [xOf(span.from), y],
                [xOf(span.to), y],
              ]
            );
          }}
          isHorizontal
        />
      ))}
      <InPlot frame={frame}>
        {series.map((one, index) => {
          const { width: thickness, offset } = slotOf(index);
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
            <Fragment key={index}>
              <TrendLine
                series={one}
                pointAt={(place, value) => [xOfValue(value, scale, frame), centerOf(place - 1)]}
                color={seriesColor(one, palette, index)}
              />
              <ErrorBars
                errors={errors[index]}
                pointAt={(at, value) => [xOfValue(value, scale, frame), centerOf(at) + offset + thickness / 2]}
                isHorizontal
              />
            </Fragment>
          );
        })}
      </InPlot>
      {!chart.yAxis?.hidden &&
        texts.map(
          (text, at) =>
            at % stride === 0 && (
              <text
                // biome-ignore lint/suspicious/noArrayIndexKey: a category is known by its place
                key={at}
                className="axis-label"
                x={frame.left - 6}
                y={centerOf(at) + 4}
                textAnchor="end"
                {...partOf({ kind: "category-axis" })}
              >
                {text}
              </text>
            ),
        )}
    </>
  );
}
