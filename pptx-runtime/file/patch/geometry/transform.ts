/** Writes an element's position, size, rotation and flips. */

import {
  appendAttr,
  findStartTag,
  insertChildAfter,
  nextTag,
  ownChild,
  removeAttr,
  removeChildren,
  replaceSpan,
  rewriteElement,
  sliceSpan,
  type XmlAttributes,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { ElementTransform, EmuRect, PassthroughElement, SlideElement } from "../../model/index.ts";
import { whole } from "../units.ts";

/**
 * The elements that have their transform directly in them: graphic frames and ink. All others have it in their
 * properties.
 */
const FRAME_XFRM_TAGS = ["p:xfrm", "p14:xfrm"];
const PROPERTIES_TAGS = ["p:spPr", "p:grpSpPr", "pic:spPr"];

function orientation({ rot, flipH, flipV }: ElementTransform): XmlAttributes {
  return { rot: whole(rot) || undefined, flipH: flipH ? 1 : undefined, flipV: flipV ? 1 : undefined };
}

/** The position and size inside an `a:xfrm` or `p:xfrm`. */
export function offsetXml({ x, y, cx, cy }: EmuRect): string {
  return xmlTag("a:off", { x: whole(x), y: whole(y) }) + xmlTag("a:ext", { cx: whole(cx), cy: whole(cy) });
}

export function generateXfrmXml(transform: ElementTransform): string {
  return xmlTag("a:xfrm", orientation(transform), offsetXml(transform.offset));
}

/**
 * Changes a transform. The `a:chOff` and `a:chExt` of a group are kept, so that its children are moved and scaled with
 * it.
 */
export function patchXfrm(xfrm: string, transform: ElementTransform): string {
  let result = insertChildAfter(removeChildren(xfrm, ["a:off", "a:ext"]), [], offsetXml(transform.offset));
  for (const [name, value] of Object.entries(orientation(transform))) {
    result = value === undefined ? removeAttr(result, name) : appendAttr(result, name, value);
  }
  return result;
}

/** The name of the element with the own transform, which comes before those of any children. */
function holderName(xml: string): string | undefined {
  const names = nextTag(xml, 0)?.name === "p:graphicFrame" ? ["p:xfrm"] : [...FRAME_XFRM_TAGS, ...PROPERTIES_TAGS];
  const tags = names.flatMap((name) => findStartTag(xml, name) ?? []);
  return tags.sort((a, b) => a.start - b.start)[0]?.name;
}

type Placed = Pick<SlideElement, "type" | "transform"> & Pick<PassthroughElement, "previewGroup">;

/**
 * Sets an element's position. Placeholders that inherited theirs get one of their own. Of the elements that aren't
 * modelled, only frames, groups and those with a preview can be moved.
 */
export function patchElementXfrm({ type, transform, previewGroup }: Placed, xml: string): string {
  const name = holderName(xml);
  if (!name) return xml;
  if (FRAME_XFRM_TAGS.includes(name)) return rewriteElement(xml, name, (xfrm) => patchXfrm(xfrm, transform));
  if (type === "passthrough" && name !== "p:grpSpPr" && !previewGroup) return xml;
  return rewriteElement(xml, name, (properties) => {
    const xfrm = ownChild(properties, ["a:xfrm"]);
    return xfrm
      ? replaceSpan(properties, xfrm, patchXfrm(sliceSpan(properties, xfrm), transform))
      : insertChildAfter(properties, [], generateXfrmXml(transform));
  });
}
