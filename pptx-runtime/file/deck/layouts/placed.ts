import { findStartTag, getAttr } from "../../../../ooxml/index.ts";
import { type PlaceholderMap, resolvePlaceholderTransform } from "../../model/index.ts";

/**
 * Whether a shape has a place on its slide: its own, or one that the layout or the master gives it. A placeholder without
 * any shrinks to nothing in the slide's corner.
 */
export function isPlaced(
  shapeXml: string,
  layout: PlaceholderMap | undefined,
  master: PlaceholderMap | undefined,
): boolean {
  const ph = findStartTag(shapeXml, "p:ph");
  if (!ph || findStartTag(shapeXml, "a:xfrm")) return true;
  const [type, idx] = [getAttr(shapeXml, "type", ph.start), getAttr(shapeXml, "idx", ph.start)];
  return resolvePlaceholderTransform(layout, master, type, idx) !== undefined;
}
