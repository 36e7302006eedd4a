/** Gives the labels that an edit has put on marks, such as slices and stacked columns, colours that can be read there. */
import { isOneOf } from "../../../../shared/index.ts";
import { type ChartModel, PIE_KINDS, readableOnMark, writtenKind } from "../../../file/index.ts";
import { chartLabelColor, pointColor } from "../../../render/index.ts";

const ON_MARKS = ["barStacked", "barPercentStacked", "area"];

/**
 * The colours by series, or by slice of a pie. Undefined for labels that can be read already, and for those that were
 * there before. With `isAtFoot`, all labels of columns are new on them.
 */
export function colorsOnMarks(before: ChartModel, after: ChartModel, isAtFoot = false): (string | undefined)[] {
  const kind = writtenKind(after);
  const readable = (series: number, at = 0) => {
    const usual = chartLabelColor(after, series);
    const color = readableOnMark(pointColor(after, series, at), usual);
    return color === usual ? undefined : color;
  };
  const isNew = (series: number) => after.series[series]?.dataLabels && !before.series[series]?.dataLabels;
  if (PIE_KINDS.includes(kind ?? ""))
    return after.categories.map((_, at) => (isNew(0) || at >= before.categories.length ? readable(0, at) : undefined));
  return after.series.map(({ plotKind }, index) => {
    const isMoved = isAtFoot && plotKind === "bar";
    return isMoved || (isOneOf(kind, ON_MARKS) && isNew(index)) ? readable(index) : undefined;
  });
}
