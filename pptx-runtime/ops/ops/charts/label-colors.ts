/** Gives the labels on marks, such as slices and stacked columns, colours that can be read there after an edit. */
import { contrastRatio, luminance } from "../../../../ooxml/drawing/portable.ts";
import { isOneOf } from "../../../../shared/index.ts";
import { type ChartModel, PIE_KINDS, readableOnMark, writtenKind } from "../../../file/index.ts";
import { chartLabelColor, pointColor } from "../../../render/index.ts";

const ON_MARKS = ["barStacked", "barPercentStacked", "area"];
const INSIDE = ["ctr", "inEnd", "inBase"];
/** The contrast that existing labels need on a mark with a new colour. Many charts have white ones on a medium blue. */
const SEEN = 3;

/**
 * The colours by series, or by slice of a pie. Undefined for labels that can be read already, and for those that the
 * edit didn't concern. With `isAtFoot`, all labels of columns are new on them.
 */
export function colorsOnMarks(before: ChartModel, after: ChartModel, isAtFoot = false): (string | undefined)[] {
  const kind = writtenKind(after);
  const readable = (series: number, at = 0) => {
    const usual = labelColor(after, series, at);
    const color = readableOnMark(pointColor(after, series, at), usual);
    return color === usual ? undefined : color;
  };
  const isNew = (series: number) => after.series[series]?.dataLabels && !before.series[series]?.dataLabels;
  const areRecolored = hasNewColors(before, after);
  const isLost = (series: number, at = 0) => {
    const ground = luminance(pointColor(after, series, at));
    return areRecolored && ground !== undefined && contrastRatio(labelColor(after, series, at), ground) < SEEN;
  };
  const isOnColor = (series: number) => {
    const { place, fill } = after.series[series]?.labelLook ?? {};
    return isOneOf(place, INSIDE) || (fill !== undefined && fill === after.series[series]?.color);
  };
  if (PIE_KINDS.includes(kind ?? "")) {
    const isBeside = after.series[0]?.labelLook?.place === "outEnd";
    return after.categories.map((_, at) =>
      isNew(0) || at >= before.categories.length || (!isBeside && isLost(0, at)) ? readable(0, at) : undefined,
    );
  }
  return after.series.map(({ plotKind }, index) => {
    const isMoved = isAtFoot && plotKind === "bar";
    const isOnMark = isOneOf(kind, ON_MARKS);
    const isConcerned = (isOnMark && isNew(index)) || ((isOnMark || isOnColor(index)) && isLost(index));
    return isMoved || isConcerned ? readable(index) : undefined;
  });
}

function labelColor(chart: ChartModel, series: number, at: number): string {
  const { paletteIdx = series } = chart.series[series] ?? {};
  const own = chart.dataLabelPoints?.find(({ idx, serIdx = paletteIdx }) => idx === at && serIdx === paletteIdx);
  return own?.color ?? chartLabelColor(chart, series);
}

/** Whether a mark that was there before has another colour. */
function hasNewColors(before: ChartModel, after: ChartModel): boolean {
  return before.series.some(
    ({ values }, series) =>
      after.series[series] && values.some((_, at) => pointColor(before, series, at) !== pointColor(after, series, at)),
  );
}
