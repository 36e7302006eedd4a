import type { XmlElement } from "../xml/index.ts";
import { fractionAttr } from "./scaled-attributes.ts";

/** A number for each edge of a box: left, top, right, bottom. */
export interface Sides {
  l: number;
  t: number;
  r: number;
  b: number;
}

export const SIDE_NAMES = ["l", "t", "r", "b"] as const;

/** A relative rectangle such as `a:fillRect` or `a:srcRect`. */
export function fractionSides(rect: XmlElement): Sides {
  const side = (name: keyof Sides) => fractionAttr(rect, name) ?? 0;
  return { l: side("l"), t: side("t"), r: side("r"), b: side("b") };
}
