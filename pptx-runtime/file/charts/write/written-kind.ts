import type { ChartModel } from "../../model/index.ts";
import type { NewChartKind } from "./new-chart.ts";

/** The kind with which a chart that was read can be written anew. Undefined if that isn't possible. */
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
    case "surface":
    case "funnel":
    case "sunburst":
      return undefined;
    default:
      return kind;
  }
}
