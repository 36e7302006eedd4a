import type { XmlElement } from "../../../../ooxml/index.ts";
import type { ElementTransform, EmuRect } from "../records/geometry.ts";

/** Reads an `a:xfrm` or `p:xfrm`. Missing values are zero. */
export function parseXfrm(xfrm: XmlElement | undefined): ElementTransform {
  return {
    offset: parseRect(xfrm?.child("a:off"), xfrm?.child("a:ext")),
    rot: xfrm?.int("rot") ?? 0,
    flipH: xfrm?.flag("flipH") ?? false,
    flipV: xfrm?.flag("flipV") ?? false,
  };
}

/** The rectangle that an offset element and an extent element describe. */
export function parseRect(off: XmlElement | undefined, ext: XmlElement | undefined): EmuRect {
  return { x: off?.int("x") ?? 0, y: off?.int("y") ?? 0, cx: ext?.int("cx") ?? 0, cy: ext?.int("cy") ?? 0 };
}
