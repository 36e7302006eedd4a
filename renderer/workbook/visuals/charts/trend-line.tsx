import type { ChartSeries } from "../../../../shared/workbook/index.ts";
import { type Point, trendCurve } from "./trend-curve.ts";

interface Props {
  readonly series: ChartSeries;
  /** The positions of the points on the other axis. By default, these are 1, 2, 3 and so on, for categories. */
  readonly places?: readonly number[];
  readonly pointAt: (place: number, value: number) => Point;
  readonly color: string;
}

export function TrendLine({ series, pointAt, color, ...given }: Props) {
  const { values, trendline, trend } = series;
  const { places = values.map((_, at) => at + 1) } = given;
  if (trendline === undefined || trend?.color === "none") return null;
  const points = places.flatMap((place, at) => {
    const value = values[at];
    return typeof value === "number" && Number.isFinite(place) ? [[place, value] as const] : [];
  });
  const curve = trendCurve(points, trendline, trend).map((point) => pointAt(...point));
  if (curve.length < 2) return null;
  return (
    <polyline
      className="chart-trend-line"
      points={curve.join(" ")}
      fill="none"
      stroke={trend?.color ?? color}
      strokeWidth={2}
      strokeDasharray="6 4"
      opacity={0.85}
    />
  );
}
