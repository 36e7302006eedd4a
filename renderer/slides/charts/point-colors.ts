/** The colours that single bars and slices have of their own, as changes to send. */
import { api } from "../editor/index.ts";
import type { ChartChanges, ChartContent } from "./selected-chart.ts";

type PointColors = NonNullable<ChartChanges["pointColors"]>;

export const VARIED_SCHEME = "colorful";

export function withoutPointColors({ pointColors }: ChartContent): PointColors {
  const cleared = pointColors.map((colors = []) => Object.fromEntries(Array.from(colors, (_, point) => [point, null])));
  return Object.fromEntries(cleared.entries());
}

/** The colours of slices that are added to a pie, since all of them would have the one colour of their series. */
export async function colorsOfNewSlices(before: ChartContent, count: number): Promise<PointColors> {
  const colors = (await api.getChartColorSchemes())?.find(({ key }) => key === VARIED_SCHEME)?.colors ?? [];
  const added = Array.from({ length: count }, (_, point) => [point, colors[point % colors.length] ?? null] as const);
  const slices = Object.fromEntries(added.slice(before.categories.length));
  return Object.fromEntries(before.series.map((_, ring) => [ring, slices]));
}
