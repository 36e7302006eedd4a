import type { AdjustValues } from "../../../../ooxml/drawing/portable.ts";
import { leadingInt, type XmlElement } from "../../../../ooxml/index.ts";

const CONSTANT_FORMULA = /^val\s+(-?\d+)/;

/** Reads the adjust values of an `a:avLst` that are constants. Undefined if there are none. */
export function parseAvLst(avLst: XmlElement | undefined): AdjustValues | undefined {
  let values: AdjustValues | undefined;
  for (const guide of avLst?.all("a:gd") ?? []) {
    const name = guide.attr("name");
    const value = leadingInt(CONSTANT_FORMULA.exec(guide.attr("fmla") ?? "")?.[1]);
    if (!name || value === undefined) continue;
    values ??= {};
    values[name] = value;
  }
  return values;
}
