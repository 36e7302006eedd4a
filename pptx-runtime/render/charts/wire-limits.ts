/** Limits the size of chart nodes for the page. One node beyond these limits would have the whole deck refused. */
import type { ChartRenderNode } from "../tree/index.ts";

const MAX_LIST_LENGTH = 100_000;
const MAX_LABEL_LENGTH = 1_000_000;
const MAX_FONT_NAME_LENGTH = 1024;
const MAX_PATH_LENGTH = 4 * 1024 * 1024;

/**
 * Thins out points and markers. With so many, they are much closer to each other than a pixel. The first and the last
 * are kept.
 */
export function thinToLimit<T>(items: readonly T[], entriesEach = 1): T[] {
  const limit = MAX_LIST_LENGTH / entriesEach;
  const stride = Math.ceil(items.length / (limit - 1));
  return items.filter((_, at) => items.length <= limit || at % stride === 0 || at === items.length - 1);
}

export function isWithinLimits(node: ChartRenderNode): boolean {
  const { gridLines, axisLines, labels, bars, polylines, markers, swatches, paths = [], wedges = [] } = node;
  const lists = [gridLines, axisLines, labels, bars, polylines, markers, swatches, paths, wedges];
  return (
    lists.every(({ length }) => length <= MAX_LIST_LENGTH) &&
    labels.every(({ text }) => text.length <= MAX_LABEL_LENGTH) &&
    labels.every(({ fontFamily = "" }) => fontFamily.length <= MAX_FONT_NAME_LENGTH) &&
    paths.every(({ d }) => d.length <= MAX_PATH_LENGTH && !/NaN|Infinity/.test(d)) &&
    hasFiniteNumbers(node)
  );
}

function hasFiniteNumbers(value: unknown): boolean {
  if (typeof value === "number") return Number.isFinite(value);
  return typeof value !== "object" || value === null || Object.values(value).every(hasFiniteNumbers);
}
