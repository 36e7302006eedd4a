/**
 * Finds what a placeholder inherits from its layout, or else from its master. `type` and `idx` are the attributes of
 * its `p:ph`.
 */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import type { ElementTransform } from "../records/geometry.ts";
import type { MasterTextStyles, PlaceholderMap, TextStyleChain } from "../records/inheritance.ts";
import type { TextAnchor, TextAutofit } from "../records/text.ts";
import { findCounterpart, findInMap, placeholderFamily } from "./matching.ts";

type Layer = PlaceholderMap | undefined;

/** The position. This is a copy, since the maps are shared between slides, and edits change a transform in place. */
export function resolvePlaceholderTransform(
  layout: Layer,
  master: Layer,
  type?: string,
  idx?: string,
): ElementTransform | undefined {
  const transform = findInMap(layout, "transform", type, idx) ?? findInMap(master, "transform", type, idx);
  return transform && { ...transform, offset: { ...transform.offset } };
}

export function resolvePlaceholderAnchor(
  layout: Layer,
  master: Layer,
  type?: string,
  idx?: string,
): TextAnchor | undefined {
  return findInMap(layout, "anchor", type, idx) ?? findInMap(master, "anchor", type, idx);
}

export function isPlaceholderCentered(layout: Layer, master: Layer, type?: string, idx?: string): boolean | undefined {
  return findInMap(layout, "isCentered", type, idx) ?? findInMap(master, "isCentered", type, idx);
}

export function resolvePlaceholderAutofit(
  layout: Layer,
  master: Layer,
  type?: string,
  idx?: string,
): TextAutofit | undefined {
  return findInMap(layout, "autofit", type, idx) ?? findInMap(master, "autofit", type, idx);
}

/**
 * An attribute of the inherited `a:bodyPr` as written. For example, "horz" in a layout replaces the vertical text of
 * its master.
 */
export function resolvePlaceholderBodyAttr(
  layout: Layer,
  master: Layer,
  name: "vert" | "rot" | "wrap" | "numCol" | "spcCol",
  type?: string,
  idx?: string,
): string | undefined {
  // Only the placeholder's exact counterpart counts. If that has no such properties, they aren't taken from a similar
  // one.
  const statedOn = (layer: Layer) => findCounterpart(layer, type, idx, () => true)?.bodyPr?.attr(name);
  return statedOn(layout) ?? statedOn(master);
}

/** The shape properties with the inherited line or the inherited effects. */
export function resolvePlaceholderSpPr(
  layout: Layer,
  master: Layer,
  child: "a:ln" | "a:effectLst",
  type?: string,
  idx?: string,
): XmlElement | undefined {
  const stating = (layer: Layer) => {
    const spPr = findCounterpart(layer, type, idx, () => true)?.spPr;
    return spPr?.child(child) && spPr;
  };
  return stating(layout) ?? stating(master);
}

/** The insets for each side, from the layout or else from the master. */
export function resolvePlaceholderInsets(
  layout: Layer,
  master: Layer,
  type?: string,
  idx?: string,
): Partial<Sides> | undefined {
  const fromLayout = findInMap(layout, "insets", type, idx);
  const fromMaster = findInMap(master, "insets", type, idx);
  return fromLayout || fromMaster ? { ...fromMaster, ...fromLayout } : undefined;
}

/** The shape properties with the inherited fill, and the part whose relationships apply to its image. */
export function resolvePlaceholderFillSpPr(
  layout: Layer,
  master: Layer,
  type?: string,
  idx?: string,
): { spPr: XmlElement; layer: "layout" | "master" } | undefined {
  const fromLayout = findCounterpart(layout, type, idx)?.fillSpPr;
  if (fromLayout) return { spPr: fromLayout, layer: "layout" };
  const fromMaster = findCounterpart(master, type, idx)?.fillSpPr;
  return fromMaster && { spPr: fromMaster, layer: "master" };
}

/**
 * The inherited outline. If the layout's placeholder has any properties, it determines the outline: without one, that
 * is a rectangle.
 */
export function resolvePlaceholderGeometry(
  layout: Layer,
  master: Layer,
  type?: string,
  idx?: string,
): XmlElement | undefined {
  const fromLayout = findCounterpart(layout, type, idx);
  return (fromLayout && !fromLayout.bare ? fromLayout : findCounterpart(master, type, idx))?.geometry;
}

/** The text styles: those of the layout's and the master's placeholder, and then the master's for the kind of text. */
export function placeholderStyleChain(
  layout: Layer,
  master: Layer,
  masterStyles: MasterTextStyles | undefined,
  type?: string,
  idx?: string,
): TextStyleChain {
  return [
    findInMap(layout, "textStyle", type, idx),
    findInMap(master, "textStyle", type, idx),
    masterStyles?.[placeholderFamily(type)],
  ].filter(Boolean);
}
