/** Reads the second plot beside a pie, which shows some of its slices. */
import { compact, sumOf } from "../../../../shared/index.ts";
import type { ChartSecondPlot, ChartSeriesModel } from "../../model/index.ts";
import { lineIn } from "./plot-settings.ts";
import type { Plot } from "./plots.ts";
import { above, decimalVal, intVal, type MaybeElement, type MaybeTheme, val } from "./settings.ts";

/** Reads the second plot. Undefined for other plots, and if it has no slices. */
export function readSecondPlot(
  { element }: Plot,
  [series]: readonly ChartSeriesModel[],
  theme: MaybeTheme,
): ChartSecondPlot | undefined {
  const points = element.name === "c:ofPieChart" ? secondPoints(element, series?.values ?? []) : [];
  if (points.length === 0) return undefined;
  return compact<ChartSecondPlot>({
    kind: val(element, "c:ofPieType") === "bar" ? "bar" : "pie",
    points,
    sizePct: above(0, intVal(element, "c:secondPieSize")) ?? 75,
    gapWidthPct: above(-1, intVal(element, "c:gapWidth")) ?? 150,
    lines: lineIn(element, "c:serLines", theme),
  });
}

/** The points of the second plot. By default, they are the last third. */
function secondPoints(plot: MaybeElement, values: ChartSeriesModel["values"]): number[] {
  const all = values.map((value = 0, at) => ({ at, value: Math.max(value, 0) }));
  const total = sumOf(all.map(({ value }) => value));
  const split = decimalVal(plot, "c:splitPos") ?? Math.ceil(values.length / 3);
  const chosen = plot
    ?.child("c:custSplit")
    ?.all("c:secondPiePt")
    .map((point) => point.int("val"));
  const isSecond = ({ at, value }: (typeof all)[number]) => {
    switch (val(plot, "c:splitType")) {
      case "val":
        return value < split;
      case "percent":
        return 100 * value < split * total;
      case "cust":
        return chosen?.includes(at) ?? false;
      default:
        return at >= values.length - split;
    }
  };
  return all.filter(isSecond).map(({ at }) => at);
}
