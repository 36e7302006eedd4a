/** Draws colour scales, data bars and icons with CSS. */
import { mixColors } from "../../../../../ooxml/drawing/portable.ts";
import { clamp } from "../../../../../shared/index.ts";
import type { ConditionalRule } from "../../../../../shared/workbook/index.ts";
import type { CellPicture } from "../looks.ts";
import { iconAddress } from "./icons.ts";

/** The number of different colours. Without a limit, each cell would have a format of its own. */
const SHADES = 64;
const BAR_COLOR = "#638EC6";
const NEGATIVE_BAR_COLOR = "#FF0000";
const ICON_SIZE = 14;

type Thresholds = readonly number[];

/** The relative position of a value between `low` and `high`. */
const shareOf = (value: number, low: number, high: number) =>
  high > low ? clamp((value - low) / (high - low), 0, 1) : 1;

export function scaleColor({ colors }: ConditionalRule, steps: Thresholds, value: number): string | undefined {
  const above = Math.max(
    1,
    steps.findIndex((step) => value < step),
  );
  const at = value >= (steps.at(-1) ?? 0) ? steps.length - 1 : above;
  const [from, to] = [colors[at - 1], colors[at]];
  if (!from || !to) return from ?? to;
  const share = Math.round(shareOf(value, steps[at - 1] ?? 0, steps[at] ?? 0) * SHADES) / SHADES;
  return mixColors(to, share, from);
}

export function dataBar(
  rule: ConditionalRule,
  [low = 0, high = 0]: Thresholds,
  value: number,
): CellPicture | undefined {
  const { colors, negativeColor = NEGATIVE_BAR_COLOR, negativeSameAsPositive, gradient = true } = rule;
  // Bars without the newer settings are never quite empty or full.
  const isOld = negativeSameAsPositive === undefined;
  const place = (number: number) => {
    const share = shareOf(number, low, high);
    return Math.round(isOld ? 10 + share * 80 : share * 100);
  };
  const axis = isOld ? 0 : place(0);
  const end = place(value);
  if (end === axis) return undefined;
  const isNegative = value < 0 && !isOld && !negativeSameAsPositive;
  const color = isNegative ? negativeColor : (colors[0] ?? BAR_COLOR);
  const [left, right] = [Math.min(axis, end), Math.max(axis, end)];
  const faint = gradient ? mixColors(color, 0.25, "#FFFFFF") : color;
  const [first, last] = end < axis ? [faint, color] : [color, faint];
  const image = `linear-gradient(to right, transparent ${left}%, ${first} ${left}%, ${last} ${right}%, transparent ${right}%)`;
  return { image, size: "calc(100% - 4px) calc(100% - 4px)", position: "center" };
}

export function stepIcon(rule: ConditionalRule, steps: Thresholds, value: number): CellPicture | undefined {
  const { cfvos, iconSetName = "", iconReverse, showValue } = rule;
  let step = 0;
  for (const [at, threshold] of steps.entries())
    if (at > 0 && (cfvos[at]?.gte === false ? value > threshold : value >= threshold)) step = at;
  const address = iconAddress(iconSetName, iconReverse ? steps.length - 1 - step : step);
  const position = showValue ? "3px center" : "center";
  return address === undefined ? undefined : { image: `url("${address}")`, size: `${ICON_SIZE}px`, position };
}
