/** The figures at the bars, areas and points of a chart. */
import type { ChartSummary } from "../../../../shared/workbook/index.ts";
import { type ChartDrawingProps, isSelected, labelFormat, partOf } from "./drawing-context.ts";

type Point = readonly [x: number, y: number];
type Position = NonNullable<ChartSummary["dataLabelPosition"]>;

/** The line from the beginning to the end of a drawn value. For a point, both are the same. */
export type Mark = readonly [from: Point, to: Point];

export const markAt = (point: Point): Mark => [point, point];

export const isStacked = ({ grouping }: ChartSummary) => grouping === "stacked" || grouping === "percentStacked";

export const positionAtPoints = ({ dataLabelPosition }: ChartSummary): Position => dataLabelPosition ?? "outside-end";

export const positionInAreas = (): Position => "center";

/**
 * The default position of labels at bars: inside stacked ones, where a label beyond the end would cover the next bar.
 */
export function positionAtBars(chart: ChartSummary): Position {
  const { dataLabelPosition } = chart;
  if (!isStacked(chart)) return dataLabelPosition ?? "outside-end";
  return dataLabelPosition === "outside-end" ? "inside-end" : (dataLabelPosition ?? "center");
}

function placeAtColumn([[, start], [x, end]]: Mark, position: Position) {
  const isUp = end <= start;
  const y = {
    center: (start + end) / 2 + 4,
    "inside-end": isUp ? end + 13 : end - 5,
    "outside-end": isUp ? end - 5 : end + 13,
  }[position];
  return { x, y, textAnchor: "middle" } as const;
}

function placeAtBar([[start], [end, y]]: Mark, position: Position) {
  if (position === "center") return { x: (start + end) / 2, y: y + 4, textAnchor: "middle" } as const;
  const isToRight = end >= start === (position === "outside-end");
  return { x: end + (isToRight ? 4 : -4), y: y + 4, textAnchor: isToRight ? "start" : "end" } as const;
}

interface Props extends Pick<ChartDrawingProps, "chart" | "selected"> {
  /** The index of the series. */
  readonly index: number;
  readonly positionOf?: (labelled: ChartSummary) => Position;
  readonly markOf: (at: number) => Mark | undefined;
  readonly isHorizontal?: boolean;
}

const NO_LABELS = { dataLabels: undefined, dataLabelPosition: undefined, dataLabelFormat: undefined };

/** The data labels of all series. They are drawn last, or the next series' bars would cover them. */
export function DataLabels(props: Props) {
  const { selected, index, positionOf = positionAtPoints, markOf, isHorizontal = false } = props;
  const own = props.chart.series[index]?.labels;
  const chart = own ? { ...props.chart, ...NO_LABELS, ...own } : props.chart;
  if (!chart.dataLabels || chart.dataLabels === "none") return null;
  const element = { kind: "series", seriesIndex: index } as const;
  const [format, position] = [labelFormat(chart, index), positionOf(chart)];
  return (
    <g className={isSelected(selected, element) ? "chart-el-selected" : undefined} {...partOf(element)}>
      {chart.series[index]?.values.map((value, at) => {
        const mark = typeof value === "number" ? markOf(at) : undefined;
        return (
          mark && (
            // biome-ignore lint/suspicious/noArrayIndexKey: a point is known by its place
            <text key={at} className="data-label" {...(isHorizontal ? placeAtBar : placeAtColumn)(mark, position)}>
              {format(Number(value))}
            </text>
          )
        );
      })}
    </g>
  );
}
