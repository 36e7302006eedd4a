/** The copies of worksheet cells that a chart part keeps: values, categories and names. */
import type { XmlElement } from "../../../../ooxml/index.ts";
import { dateText } from "./date-serial.ts";
import { decimal, decimalVal, type MaybeElement } from "./settings.ts";

/**
 * The maximum number of points without a value beyond the existing ones. A few bytes can declare billions of points.
 */
export const MAX_EMPTY_POINTS = 10_000;

/**
 * Creates a list of at least `length` with each entry at its index. If two have the same index, the later one is used.
 */
export function placePoints<T>(
  entries: readonly (readonly [index: number, value: T | undefined])[],
  length = 0,
): (T | undefined)[] {
  const limit = length + entries.length + MAX_EMPTY_POINTS;
  const list = new Array<T | undefined>(length).fill(undefined);
  for (const [index, value] of entries) {
    if (index < 0 || index >= limit) continue;
    while (list.length < index) list.push(undefined);
    list[index] = value;
  }
  return list;
}

/** The results of `read` for each element, by its point index. Undefined if there are none. */
export function perPointList<T>(
  points: readonly XmlElement[],
  indexOf: (point: XmlElement) => number | undefined,
  read: (point: XmlElement) => T | undefined,
): (T | undefined)[] | undefined {
  const list = placePoints(
    points.flatMap((point) => {
      const [index, value] = [indexOf(point), read(point)];
      return index === undefined || value === undefined ? [] : [[index, value] as const];
    }),
  );
  return list.length > 0 ? list : undefined;
}

function readPoints(cache: MaybeElement): (string | undefined)[] {
  const points = cache?.all("c:pt") ?? [];
  const declared = decimalVal(cache, "c:ptCount");
  const count = declared !== undefined && Number.isInteger(declared) ? declared : 0;
  return placePoints(
    points.map((point) => [point.int("idx") ?? 0, point.child("c:v")?.text]),
    Math.min(Math.max(count, points.length), points.length + MAX_EMPTY_POINTS),
  );
}

export function readTexts(cache: MaybeElement): string[] {
  return readPoints(cache).map((text) => text ?? "");
}

export function readNumPoints(source: MaybeElement): (number | undefined)[] {
  return readPoints(numberCache(source)).map(decimal);
}

/** Tells whether some of the cells have an error, such as #N/A, in place of a number. */
export function hasErrors(source: MaybeElement): boolean {
  return (
    numberCache(source)
      ?.all("c:pt")
      .some((point) => point.child("c:v")?.text.startsWith("#")) ?? false
  );
}

/** The number format of the cells that a data source copies. */
export function readCacheFormat(source: MaybeElement): string | undefined {
  return numberCache(source)?.child("c:formatCode")?.text || undefined;
}

function numberCache(source: MaybeElement): MaybeElement {
  return source?.at("c:numRef", "c:numCache") ?? source?.child("c:numLit") ?? source?.child("c:numCache");
}

/**
 * Reads a data source as texts: its strings, the innermost of its levels, or its numbers, with dates in their format.
 */
export function readStrPoints(source: MaybeElement): string[] {
  const typedName = source?.child("c:v");
  if (typedName) return [typedName.text];
  const strings = source?.at("c:strRef", "c:strCache") ?? source?.child("c:strLit") ?? source?.child("c:strCache");
  if (strings) return readTexts(strings);
  const levels = source?.at("c:multiLvlStrRef", "c:multiLvlStrCache");
  if (levels) return readTexts(levels.child("c:lvl"));

  const format = readCacheFormat(source);
  return readTexts(numberCache(source)).map((text) => dateText(decimal(text), format) ?? text);
}
