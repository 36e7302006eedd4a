/** Writes the outline (`a:ln`) in a shape's properties. Arrowheads and extensions are never changed. */
import {
  insertChildAfter,
  ownChild,
  patchAttrs,
  removeChildren,
  replaceSpan,
  rewriteElement,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { GEOMETRY_TAGS, withDefaultGeometry } from "../geometry/preset-geometry.ts";
import { fromLineWidth } from "../units.ts";
import { FILL_TAGS, solidFillXml } from "./fill.ts";
import { type GradientPatch, gradFillXml } from "./gradient.ts";

/** The changes to an outline. Missing optional fields keep the value of the line. */
export interface StrokePatch {
  /** The colour, unless there is a gradient. */
  readonly color: string;
  readonly widthEmu: number;
  /**
   * The name of a preset dash. "solid" and an empty text mean none. Without this field, the line keeps its dash, even a
   * custom one.
   */
  readonly dash?: string;
  readonly cap?: "flat" | "rnd" | "sq";
  readonly join?: "round" | "bevel" | "miter";
  readonly compound?: "sng" | "dbl" | "thickThin" | "thinThick" | "tri";
  readonly gradient?: Pick<GradientPatch, "stops" | "angle">;
}

const JOIN_XML = { round: "<a:round/>", bevel: "<a:bevel/>", miter: '<a:miter lim="800000"/>' };
const JOIN_TAGS = ["a:round", "a:bevel", "a:miter"];
const DASH_TAGS = ["a:prstDash", "a:custDash"];

function strokeFillXml(patch: StrokePatch | null): string {
  if (!patch) return "<a:noFill/>";
  const { gradient, color } = patch;
  return gradient ? gradFillXml({ stops: gradient.stops, angle: gradient.angle }) : solidFillXml(color);
}

function withDash(ln: string, dash: string): string {
  const solid = removeChildren(ln, DASH_TAGS);
  if (dash === "" || dash === "solid") return solid;
  return insertChildAfter(solid, FILL_TAGS, xmlTag("a:prstDash", { val: dash }));
}

function withJoin(ln: string, join: keyof typeof JOIN_XML): string {
  return insertChildAfter(removeChildren(ln, JOIN_TAGS), [...FILL_TAGS, ...DASH_TAGS], JOIN_XML[join]);
}

function patchLnXml(ln: string, patch: StrokePatch | null): string {
  const oldFill = ownChild(ln, FILL_TAGS);
  const fill = strokeFillXml(patch);
  let result = oldFill ? replaceSpan(ln, oldFill, fill) : insertChildAfter(ln, [], fill);
  if (!patch) return result;
  const { widthEmu, cap, compound, dash, join } = patch;
  if (dash !== undefined) result = withDash(result, dash);
  if (join) result = withJoin(result, join);
  return patchAttrs(result, { w: fromLineWidth(widthEmu), cap, cmpd: compound === "sng" ? null : compound });
}

function newLnXml(patch: StrokePatch | null): string {
  const attributes = patch
    ? { w: fromLineWidth(patch.widthEmu), cap: patch.cap, cmpd: patch.compound === "sng" ? undefined : patch.compound }
    : {};
  return patchLnXml(xmlTag("a:ln", attributes), patch);
}

/** Changes the outline. Null removes the line: its fill becomes `a:noFill`, and everything else is kept. */
export function patchElementStroke(xml: string, patch: StrokePatch | null): string {
  return rewriteElement(xml, "p:spPr", (spPr) => {
    const ln = ownChild(spPr, ["a:ln"]);
    if (ln) return replaceSpan(spPr, ln, patchLnXml(sliceSpan(spPr, ln), patch));
    const drawable = patch ? withDefaultGeometry(spPr, xml) : spPr;
    return insertChildAfter(drawable, ["a:xfrm", ...GEOMETRY_TAGS, ...FILL_TAGS], newLnXml(patch));
  });
}
