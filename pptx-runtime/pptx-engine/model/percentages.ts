/** DrawingML writes percentages in 1000ths of a percent; the model holds most of them as fractions. */
import type { XmlElement } from "../xml/index.ts";
import type { Sides } from "./records/geometry.ts";

/** 100 % as DrawingML writes it. */
const PERCENT_SCALE = 100000;

/** A percentage attribute as a fraction; absent when it is missing or no number. */
export function fractionAttr(element: XmlElement | undefined, name: string): number | undefined {
  return scaledAttr(element, name, PERCENT_SCALE);
}

/** An integer attribute divided by `unit`; absent when it is missing or no number. */
export function scaledAttr(element: XmlElement | undefined, name: string, unit: number): number | undefined {
  const value = element?.int(name);
  return value === undefined ? undefined : value / unit;
}

/** A relative rectangle such as `a:fillRect` or `a:srcRect`. */
export function fractionSides(rect: XmlElement): Sides {
  const side = (name: keyof Sides) => fractionAttr(rect, name) ?? 0;
  return { l: side("l"), t: side("t"), r: side("r"), b: side("b") };
}
