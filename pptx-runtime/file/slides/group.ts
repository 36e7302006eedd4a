/** Reads a `p:grpSp` with its children, whose positions are in the group's own coordinates. */

import { type NamedSpan, nextTag, sliceSpan, topLevelChildren, type XmlElement } from "../../../ooxml/index.ts";
import { compact } from "../../../shared/index.ts";
import {
  type ElementAnchor,
  type GroupElement,
  parseFill,
  parseRect,
  parseXfrm,
  type SlideElement,
  type SlideParseContext,
  throughGroup,
  uid,
} from "../model/index.ts";

const GROUP_CHILD_TAGS = new Set(["p:sp", "p:pic", "p:grpSp", "p:graphicFrame", "p:cxnSp", "mc:AlternateContent"]);

export function parseGroup(
  node: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideParseContext,
  parseChild: (child: XmlElement, ctx: SlideParseContext) => SlideElement | undefined,
): GroupElement {
  const properties = node.child("p:grpSpPr");
  const xfrm = properties?.child("a:xfrm");
  // A group itself isn't visible. Its fill only applies to children that refer to it.
  const fill = properties?.child("a:grpFill") ? undefined : parseFill(properties, ctx);
  const { offset } = parseXfrm(xfrm);
  const space = parseChildSpace(xfrm) ?? offset;
  const groupFill = fill ? { fill, box: space } : ctx.groupFill && throughGroup(ctx.groupFill, offset, space);
  const childCtx = groupFill ? { ...ctx, groupFill } : ctx;
  const children = node.children.flatMap((child) => parseChild(child, childCtx) ?? []);
  return compact<GroupElement>({
    id: uid("grp"),
    type: "group",
    anchor,
    transform: parseXfrm(xfrm),
    name: node.at("p:nvGrpSpPr", "p:cNvPr")?.attr("name"),
    children,
    childOffset: parseChildSpace(xfrm),
  });
}

function parseChildSpace(xfrm: XmlElement | undefined): GroupElement["childOffset"] {
  const offset = xfrm?.given("a:chOff");
  const extent = xfrm?.given("a:chExt");
  return offset || extent ? parseRect(offset, extent) : undefined;
}

export interface GroupChildSlice extends NamedSpan {
  readonly xml: string;
}

/**
 * The direct children in the XML of a group, in document order. Hidden ones are included, unlike in the group's model.
 */
export function sliceGroupChildren(groupXml: string): GroupChildSlice[] {
  const opening = nextTag(groupXml, 0);
  if (opening?.kind !== "open") return [];
  return topLevelChildren(groupXml, opening.end, groupXml.length)
    .filter((child) => GROUP_CHILD_TAGS.has(child.name))
    .map((child) => ({ ...child, xml: sliceSpan(groupXml, child) }));
}

export function sliceGroupChildXmls(groupXml: string): string[] {
  return sliceGroupChildren(groupXml).map((child) => child.xml);
}
