/** Creates and dissolves groups. The slide is read again afterwards, so all its elements get new model ids. */

import {
  findStartTag,
  nextTag,
  ownChildren,
  ownChildXml,
  parseXml,
  replaceElements,
  rewriteChildren,
  sliceSpan,
  withInheritedNamespaces,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE, ownGrowth } from "../../../../shared/index.ts";
import {
  appendRawElement,
  appendRawElements,
  materializeSlide,
  patchedElementXml,
  releaseElement,
  takeElement,
} from "../../document/index.ts";
import {
  type ElementTransform,
  elementById,
  type FillModel,
  type GroupElement,
  groupById,
  isShapeElement,
  isShapeOrPicture,
  type OpenedPptx,
  parseXfrm,
  type SlideElement,
  type SlideModel,
} from "../../model/index.ts";
import {
  buildGrpSpXml,
  calcBoundingBox,
  FILL_TAGS,
  fromFraction,
  gsLstXml,
  patchElementXfrm,
  patchXfrm,
} from "../../patch/index.ts";
import { groupChildSlices } from "./children.ts";

/** A full turn in 60000ths of a degree. */
const FULL_TURN = 360 * 60_000;
const TRANSFORM_TAGS = ["a:xfrm", "p:xfrm"];
/** The children of a `p:grpSp` that describe the group itself. */
const GROUP_OWN_TAGS = ["p:nvGrpSpPr", "p:grpSpPr", "p:extLst"];

/**
 * Groups elements. The group is in front of all others, with its children in the order of the ids. Unknown ids are
 * ignored.
 */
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

/**
 * Dissolves a group. Its children are in front of all others and look the same as before, since they get the rotation
 * and flips of the group.
 */
export function ungroupElement(opened: OpenedPptx, slideIndex: number, groupId: string): SlideModel | null {
  const slide = opened.deck.slides[slideIndex];
  const group = slide && groupById(slide, groupId);
  if (!slide || !group) return null;
  const groupXml = group.anchor.originalXml;
  const lifted = liftedChildren(group).map((xml) => withInheritedNamespaces(xml, groupXml));
  takeElement(slide, groupId);
  const fresh = appendRawElements(opened, slideIndex, lifted)?.slide ?? materializeSlide(opened, slideIndex);
  // The link, the fill and the animations of the group itself were removed with it.
  if (fresh) releaseElement(opened, fresh, groupXml);
  return fresh;
}

/** The origin of the coordinates within a group, and their scale on the slide. */
export function groupChildSpace({ transform: { offset }, childOffset = offset }: GroupElement): {
  x: number;
  y: number;
  scaleX: number;
  scaleY: number;
} {
  const { x, y, cx, cy } = childOffset;
  return { x, y, scaleX: cx === 0 ? 1 : offset.cx / cx, scaleY: cy === 0 ? 1 : offset.cy / cy };
}

/**
 * The transform of a group's child on the slide. The child's own rotation and flips are applied first, then the group's
 * flips and its rotation around the group's centre.
 */
function transformOnSlide(group: GroupElement, child: ElementTransform, canTurn = true): ElementTransform {
  const { x, y, scaleX, scaleY } = groupChildSpace(group);
  const { offset: frame, rot, flipH, flipV } = group.transform;
  const [growthW, growthH] = ownGrowth(child.rot / ANGLE_UNITS_PER_DEGREE, scaleX, scaleY);
  const [cx, cy] = [child.offset.cx * growthW, child.offset.cy * growthH];
  const fromCentre = {
    x: ((child.offset.x + child.offset.cx / 2 - x) * scaleX - frame.cx / 2) * (flipH ? -1 : 1),
    y: ((child.offset.y + child.offset.cy / 2 - y) * scaleY - frame.cy / 2) * (flipV ? -1 : 1),
  };
  const angle = (rot / FULL_TURN) * 2 * Math.PI;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const offset = {
    x: Math.round(frame.x + frame.cx / 2 + fromCentre.x * cos - fromCentre.y * sin - cx / 2),
    y: Math.round(frame.y + frame.cy / 2 + fromCentre.x * sin + fromCentre.y * cos - cy / 2),
    cx: Math.round(cx),
    cy: Math.round(cy),
  };
  if (!canTurn) return { ...child, offset };
  const turn = rot + (flipH === flipV ? child.rot : -child.rot);
  return { offset, rot: turn % FULL_TURN, flipH: flipH !== child.flipH, flipV: flipV !== child.flipV };
}

/** The children of a group as top-level XML. Hidden ones stay as they are. */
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
      return child ? withOwnFill(placeModelled(group, child, xml), groupFill, child) : placeAlternatives(group, xml);
    });
}

function placeModelled(group: GroupElement, { type, transform }: SlideElement, xml: string): string {
  if (!TRANSFORM_TAGS.some((name) => findStartTag(xml, name))) return xml;
  // Tables and charts are never rotated.
  const canTurn = nextTag(xml, 0)?.name !== "p:graphicFrame";
  return patchElementXfrm({ type, transform: transformOnSlide(group, transform, canTurn) }, xml);
}

/** Sets the position in alternate content, such as an equation, which each alternative has itself. */
function placeAlternatives(group: GroupElement, xml: string): string {
  const placeXfrm = (xfrm: string) => patchXfrm(xfrm, transformOnSlide(group, parseXfrm(parseXml(xfrm).children[0])));
  return rewriteChildren(xml, ["mc:Choice", "mc:Fallback"], (alternative) => {
    const [first] = [...TRANSFORM_TAGS, "p14:xfrm"]
      .flatMap((name) => findStartTag(alternative, name) ?? [])
      .sort((a, b) => a.start - b.start);
    return first
      ? replaceElements(alternative, first.name, (xfrm, i) => (i === 0 ? placeXfrm(xfrm) : xfrm))
      : alternative;
  });
}

/** Adds a fill to a child that has that of its group. It gets the visible part of it. */
function withOwnFill(xml: string, groupFill: string | undefined, child: SlideElement): string {
  if (!groupFill) return xml;
  const shown = isShapeElement(child) ? partShownBy(child.fill, groupFill) : groupFill;
  return rewriteChildren(xml, ["p:spPr", "p:grpSpPr"], (properties) =>
    rewriteChildren(properties, ["a:grpFill"], () => shown),
  );
}

function partShownBy(fill: FillModel | undefined, groupFill: string): string {
  if (fill?.type === "gradient" && !fill.path) {
    return rewriteChildren(groupFill, ["a:gsLst"], () => gsLstXml(fill.stops));
  }
  if (fill?.type !== "image" || !fill.fillRect) return groupFill;
  const { l, t, r, b } = fill.fillRect;
  const sides = { l: fromFraction(l), t: fromFraction(t), r: fromFraction(r), b: fromFraction(b) };
  return rewriteChildren(groupFill, ["a:stretch"], () => xmlTag("a:stretch", {}, xmlTag("a:fillRect", sides)));
}
