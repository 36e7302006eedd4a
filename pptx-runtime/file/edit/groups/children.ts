/** Edits the children of groups. They have no XML of their own, so each edit changes the group's XML immediately. */

import { findStartTag, getAttr, xmlBoolean } from "../../../../ooxml/index.ts";
import { rewriteAlternatives } from "../../document/index.ts";
import {
  type GroupElement,
  groupById,
  type ShapeElement,
  type SlideElement,
  type SlideModel,
} from "../../model/index.ts";
import { patchTextElementXml } from "../../patch/index.ts";
import { type GroupChildSlice, sliceGroupChildren } from "../../slides/index.ts";
import { type Rewrite, rewriteSpan } from "../rewrite.ts";

export interface GroupChild {
  readonly group: GroupElement;
  readonly child: SlideElement;
}

interface IdentifiedChildSlice extends GroupChildSlice {
  /** The `id` of the child's `p:cNvPr`. */
  readonly nvId?: string;
  /** Whether the child is hidden, and so isn't in the group's model. */
  readonly hidden: boolean;
}

/** Finds a direct child of a top-level group. */
export function findGroupChild(slide: SlideModel, groupId: string, childId: string): GroupChild | null {
  const group = groupById(slide, groupId);
  const child = group?.children.find(({ id }) => id === childId);
  return group && child ? { group, child } : null;
}

export function groupChildSlices(groupXml: string): IdentifiedChildSlice[] {
  return sliceGroupChildren(groupXml).map((slice) => {
    const tag = findStartTag(slice.xml, "p:cNvPr");
    const [nvId, hidden] = ["id", "hidden"].map((name) => tag && getAttr(slice.xml, name, tag.start));
    return { ...slice, ...(nvId !== undefined && { nvId }), hidden: xmlBoolean(hidden) ?? false };
  });
}

export function sliceOfChild(
  group: GroupElement,
  child: SlideElement,
  groupXml = group.anchor.originalXml,
): IdentifiedChildSlice | undefined {
  return sliceAmong(groupChildSlices(groupXml), group, child);
}

/** Finds a child if several have the same id, which some programs write. Their order distinguishes them. */
function sliceAmong(
  slices: readonly IdentifiedChildSlice[],
  group: GroupElement,
  child: SlideElement,
): IdentifiedChildSlice | undefined {
  if (child.nvId === undefined) return undefined;
  const occurrence = group.children.filter(({ nvId }) => nvId === child.nvId).indexOf(child);
  return slices.filter(({ nvId, hidden }) => nvId === child.nvId && !hidden)[Math.max(0, occurrence)];
}

/**
 * Changes a child's XML. Returns false if it isn't found or `rewrite` returns null. The caller has to mark the slide as
 * changed.
 */
export function patchGroupChildXml(group: GroupElement, child: SlideElement, rewrite: Rewrite): boolean {
  const rewriteAll = (xml: string) => rewriteAlternatives(xml, rewrite);
  const xml = rewriteSpan(group.anchor.originalXml, sliceOfChild(group, child), rewriteAll);
  if (xml !== null) group.anchor.originalXml = xml;
  return xml !== null;
}

/** Rewrites the XML of a group's child, as `foldElement` does for a top-level element. */
export function rewriteGroupChild(slide: SlideModel, { group, child }: GroupChild, rewrite: Rewrite): boolean {
  const patched = patchGroupChildXml(group, child, rewrite);
  if (patched) slide.structureDirty = true;
  return patched;
}

/**
 * Writes the texts of children from their models. They must be in the group's order. Returns false if one isn't found.
 */
export function patchGroupChildText(slide: SlideModel, groupId: string, ...children: ShapeElement[]): boolean {
  const group = groupById(slide, groupId);
  if (!group) return false;
  const groupXml = group.anchor.originalXml;
  const slices = groupChildSlices(groupXml);
  let written = "";
  let done = 0;
  for (const child of children) {
    const slice = sliceAmong(slices, group, child);
    if (!slice) return false;
    const patched = rewriteAlternatives(slice.xml, (xml) => patchTextElementXml(child, xml));
    written += groupXml.slice(done, slice.start) + (patched ?? slice.xml);
    done = slice.end;
  }
  group.anchor.originalXml = written + groupXml.slice(done);
  slide.structureDirty = true;
  return true;
}
