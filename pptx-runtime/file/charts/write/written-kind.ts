import type { ChartModel } from "../../model/index.ts";
import type { NewChartKind } from "./new-chart.ts";

/** The kind as which a chart that was read would be written anew; absent for one that can't be written. */
export function writtenKind({ kind, series, grouping, pseudo3D, holePct = 0 }: ChartModel): NewChartKind | undefined {
  switch (kind) {
    case "bar":
      if (series.some(({ plotKind }) => plotKind === "line" || plotKind === "scatter")) return "comboBarLine";
      if (grouping === "percentStacked") return "barPercentStacked";
      if (grouping === "stacked") return "barStacked";
      return pseudo3D ? "bar3D" : "bar";
    case "pie":
      if (holePct > 0) return "doughnut";
      return pseudo3D ? "pie3D" : "pie";
    case "funnel":
    case "sunburst":
      return undefined;
    default:
      return kind;
  }
}
