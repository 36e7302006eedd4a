/** Making and dissolving groups. Both read the slide again, so all its elements get new model ids. */

import {
  findStartTag,
  insertChildAfter,
  ownChildren,
  ownChildXml,
  parseXml,
  removeChildren,
  replaceElements,
  rewriteChildren,
  sliceSpan,
  withInheritedNamespaces,
} from "../../../../ooxml/index.ts";
import {
  appendRawElement,
  appendRawElements,
  materializeSlide,
  patchedElementXml,
  releaseElement,
  takeElement,
} from "../../document/index.ts";
import {
  type EmuRect,
  elementById,
  type GroupElement,
  groupById,
  isShapeOrPicture,
  type OpenedPptx,
  parseXfrm,
  type SlideElement,
  type SlideModel,
} from "../../model/index.ts";
import { buildGrpSpXml, calcBoundingBox, FILL_TAGS, offsetXml, patchElementXfrm } from "../../patch/index.ts";
import { groupChildSlices } from "./children.ts";

const TRANSFORM_TAGS = ["a:xfrm", "p:xfrm"];
/** The children of a `p:grpSp` that describe the group itself. */
const GROUP_OWN_TAGS = ["p:nvGrpSpPr", "p:grpSpPr", "p:extLst"];

/** The group lands in front of all else, with its children stacked in the order of the ids. Unknown ids are skipped. */
export function groupElements(
  opened: OpenedPptx,
  slideIndex: number,
  elementIds: readonly string[],
): { slide: SlideModel; groupId: string } | null {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return null;
  const members = [...new Set(elementIds)].flatMap((id) => elementById(slide, id) ?? []);
  if (members.length < 2 || !members.every(isShapeOrPicture)) return null;

  const xml = buildGrpSpXml(slide, calcBoundingBox(members), members.map(patchedElementXml).join(""));
  for (const { id } of members) takeElement(slide, id);
  const added = appendRawElement(opened, slideIndex, xml);
  return added && { slide: added.slide, groupId: added.elementId };
}

/** The children land in front of all else. They keep their own rotation and flips, but don't take the group's. */
export function ungroupElement(opened: OpenedPptx, slideIndex: number, groupId: string): SlideModel | null {
  const slide = opened.deck.slides[slideIndex];
  const group = slide && groupById(slide, groupId);
  if (!slide || !group) return null;
  const groupXml = group.anchor.originalXml;
  const lifted = liftedChildren(group).map((xml) => withInheritedNamespaces(xml, groupXml));
  takeElement(slide, groupId);
  const fresh = appendRawElements(opened, slideIndex, lifted)?.slide ?? materializeSlide(opened, slideIndex);
  // The group's own link, fill and animations went with it.
  if (fresh) releaseElement(opened, fresh, groupXml);
  return fresh;
}

/** The corner of a group's child space that lies at the group's own, and the factors from that space to the slide. */
export function groupChildSpace({ transform: { offset }, childOffset = offset }: GroupElement): {
  x: number;
  y: number;
  scaleX: number;
  scaleY: number;
} {
  const { x, y, cx, cy } = childOffset;
  return { x, y, scaleX: cx === 0 ? 1 : offset.cx / cx, scaleY: cy === 0 ? 1 : offset.cy / cy };
}

function boxOnSlide(group: GroupElement, box: EmuRect): EmuRect {
  const { x, y, scaleX, scaleY } = groupChildSpace(group);
  const { offset } = group.transform;
  return {
    x: Math.round((box.x - x) * scaleX + offset.x),
    y: Math.round((box.y - y) * scaleY + offset.y),
    cx: Math.round(box.cx * scaleX),
    cy: Math.round(box.cy * scaleY),
  };
}

/** All that the group holds, as top-level XML. Hidden children stay as they are. */
function liftedChildren(group: GroupElement): string[] {
  const groupXml = group.anchor.originalXml;
  const slices = groupChildSlices(groupXml);
  const hidden = new Set(slices.filter((slice) => slice.hidden).map(({ start }) => start));
  const models = new Map(slices.filter((slice) => !slice.hidden).map(({ start }, i) => [start, group.children[i]]));
  const groupFill = ownChildXml(ownChildXml(groupXml, ["p:grpSpPr"]) ?? "", FILL_TAGS);
  return ownChildren(groupXml)
    .filter(({ name }) => !GROUP_OWN_TAGS.includes(name))
    .map((span) => {
      const xml = sliceSpan(groupXml, span);
      if (hidden.has(span.start)) return xml;
      const child = span.name === "mc:AlternateContent" ? undefined : models.get(span.start);
      return child ? withOwnFill(placeModelled(group, child, xml), groupFill) : placeAlternatives(group, xml);
    });
}

function placeModelled(group: GroupElement, { type, transform }: SlideElement, xml: string): string {
  if (!TRANSFORM_TAGS.some((name) => findStartTag(xml, name))) return xml;
  return patchElementXfrm({ type, transform: { ...transform, offset: boxOnSlide(group, transform.offset) } }, xml);
}

/** Alternate content, an equation for one, states its box once in each of its alternatives. */
function placeAlternatives(group: GroupElement, xml: string): string {
  const placeXfrm = (xfrm: string) => {
    const box = boxOnSlide(group, parseXfrm(parseXml(xfrm).children[0]).offset);
    return insertChildAfter(removeChildren(xfrm, ["a:off", "a:ext"]), [], offsetXml(box));
  };
  return rewriteChildren(xml, ["mc:Choice", "mc:Fallback"], (alternative) => {
    const [first] = [...TRANSFORM_TAGS, "p14:xfrm"]
      .flatMap((name) => findStartTag(alternative, name) ?? [])
      .sort((a, b) => a.start - b.start);
    return first
      ? replaceElements(alternative, first.name, (xfrm, i) => (i === 0 ? placeXfrm(xfrm) : xfrm))
      : alternative;
  });
}

/** A child that is painted with its group's fill would be left without any. */
function withOwnFill(xml: string, groupFill: string | undefined): string {
  if (!groupFill) return xml;
  return rewriteChildren(xml, ["p:spPr", "p:grpSpPr"], (properties) =>
    rewriteChildren(properties, ["a:grpFill"], () => groupFill),
  );
}
