/** An element's position, size, rotation and flips. */
import type { ElementTransform, ElementType, SlideElement } from "../../model/index.ts";
import {
  appendAttr,
  findStartTag,
  insertChildAfter,
  ownChild,
  removeAttr,
  removeChildren,
  replaceSpan,
  rewriteElement,
  sliceSpan,
  type XmlAttributes,
  xmlTag,
} from "../../xml/index.ts";
import { whole } from "../units.ts";

const GRAPHIC_FRAME_TYPES: readonly ElementType[] = ["table", "chart", "passthrough"];
const PROPERTIES_TAGS = ["p:spPr", "p:grpSpPr", "pic:spPr"];

function orientation({ rot, flipH, flipV }: ElementTransform): XmlAttributes {
  return { rot: whole(rot) || undefined, flipH: flipH ? 1 : undefined, flipV: flipV ? 1 : undefined };
}

function boxXml({ offset: { x, y, cx, cy } }: ElementTransform): string {
  return xmlTag("a:off", { x: whole(x), y: whole(y) }) + xmlTag("a:ext", { cx: whole(cx), cy: whole(cy) });
}

export function generateXfrmXml(transform: ElementTransform): string {
  return xmlTag("a:xfrm", orientation(transform), boxXml(transform));
}

/** A group's `a:chOff` and `a:chExt` stay, which is how its children move and scale with it. */
function patchXfrm(xfrm: string, transform: ElementTransform): string {
  let result = insertChildAfter(removeChildren(xfrm, ["a:off", "a:ext"]), [], boxXml(transform));
  for (const [name, value] of Object.entries(orientation(transform))) {
    result = value === undefined ? removeAttr(result, name) : appendAttr(result, name, value);
  }
  return result;
}

/** An element's own properties come before those of any child. */
function ownPropertiesName(xml: string): string | undefined {
  const tags = PROPERTIES_TAGS.flatMap((name) => findStartTag(xml, name) ?? []);
  return tags.sort((a, b) => a.start - b.start)[0]?.name;
}

/** A placeholder that inherited its place gets a transform of its own. */
export function patchElementXfrm({ type, transform }: Pick<SlideElement, "type" | "transform">, xml: string): string {
  if (GRAPHIC_FRAME_TYPES.includes(type)) return rewriteElement(xml, "p:xfrm", (xfrm) => patchXfrm(xfrm, transform));
  const name = ownPropertiesName(xml);
  if (!name) return xml;
  return rewriteElement(xml, name, (properties) => {
    const xfrm = ownChild(properties, ["a:xfrm"]);
    return xfrm
      ? replaceSpan(properties, xfrm, patchXfrm(sliceSpan(properties, xfrm), transform))
      : insertChildAfter(properties, [], generateXfrmXml(transform));
  });
}
