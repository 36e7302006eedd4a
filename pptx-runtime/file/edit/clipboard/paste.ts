/** Pastes elements in front of all others, with an offset and with new shape ids and creation ids. */

import { isDeepStrictEqual } from "node:util";
import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import {
  attrOfFirst,
  getAttr,
  intOr,
  ownChild,
  patchAttrs,
  replaceElements,
  rewriteChildren,
  rewriteElement,
  setAttr,
} from "../../../../ooxml/index.ts";
import { adoptTableStyles, hasOwnPlace, inheritedPlace, keepTextDefaults } from "../../deck/index.ts";
import { appendRawElements } from "../../document/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import { nextCNvPrId, patchElementXfrm } from "../../patch/index.ts";
import { slideInheritanceCtx } from "../../slides/index.ts";
import { newGuid } from "../../xml/index.ts";
import { renameRelationshipRefs } from "../relationship-refs.ts";
import type { CopiedElement } from "./copy.ts";
import { pasteRelationships } from "./paste-relationships.ts";

/** The offset in whole EMU. */
export interface PasteShift {
  readonly dx: number;
  readonly dy: number;
}

/**
 * Pastes the elements. Returns the slide after it was read again, and the ids of the new elements in the order of the
 * items.
 */
export function pasteElements(
  opened: OpenedPptx,
  slideIndex: number,
  items: readonly CopiedElement[],
  shift: PasteShift,
): { slide: SlideModel; elementIds: string[] } | null {
  const slide = opened.deck.slides[slideIndex];
  if (!slide || items.length === 0) return null;
  for (const { tableStyles } of items) adoptTableStyles(opened.archive, tableStyles);
  const newIds = pasteRelationships(opened.archive, slide.path, items);
  const { theme, layoutPlaceholders, masterPlaceholders } = slideInheritanceCtx(opened.archive, slide.path);
  const xmls = items.map(({ xml, transform, textDefaults }, index) => {
    const related = renameRelationshipRefs(xml, (id) => newIds[index]?.get(id) ?? id);
    const stamped = replaceElements(related, "a16:creationId", (tag) => setAttr(tag, "id", newGuid()));
    const given = inheritedPlace(stamped, layoutPlaceholders, masterPlaceholders);
    const isElsewhere = shift.dx !== 0 || shift.dy !== 0 || !isDeepStrictEqual(given?.offset, transform?.offset);
    const placed =
      transform && isElsewhere && !hasOwnPlace(stamped)
        ? patchElementXfrm({ type: "shape", transform }, stamped)
        : stamped;
    const set = keepTextDefaults(opened.archive, placed, textDefaults);
    return shifted(withoutColorlessGradients(set, theme), shift);
  });
  return appendRawElements(opened, slideIndex, renumbered(xmls, nextCNvPrId(slide)));
}

/**
 * Removes gradients without stops, which take them from the theme's fill style. If this theme has no gradient there,
 * some programs would paint the shape black. Without the gradient, it has the fill of its style.
 */
function withoutColorlessGradients(xml: string, theme: ThemeModel | undefined): string {
  return replaceElements(xml, "p:sp", (shape) => {
    const style = theme?.fillStyles?.[intOr(attrOfFirst(shape, "a:fillRef", "idx"), 0) - 1];
    if (!style || style.child("a:gradFill")) return shape;
    return rewriteChildren(shape, ["p:spPr"], (spPr) =>
      rewriteChildren(spPr, ["a:gradFill"], (gradient) => (ownChild(gradient, ["a:gsLst"]) ? gradient : "")),
    );
  });
}

/** Moves a pasted element. Only its own position changes: a group's children are in its child coordinates. */
function shifted(xml: string, { dx, dy }: PasteShift): string {
  const moved = (offset: string, axis: string, by: number) => intOr(getAttr(offset, axis), 0) + Math.round(by);
  const shiftFirst = (element: string) =>
    rewriteElement(element, "a:off", (offset) =>
      patchAttrs(offset, { x: moved(offset, "x", dx), y: moved(offset, "y", dy) }),
    );
  const hasAlternatives = xml.startsWith("<mc:AlternateContent");
  return hasAlternatives ? rewriteChildren(xml, ["mc:Choice", "mc:Fallback"], shiftFirst) : shiftFirst(xml);
}

/**
 * Gives the elements new ids. Connectors that are copied together with the shapes at their ends are connected to the
 * copies.
 */
function renumbered(xmls: readonly string[], firstId: number): string[] {
  const newIds = new Map<string | undefined, number>();
  let nextId = firstId;
  const renumber = (properties: string) => {
    const oldId = getAttr(properties, "id");
    if (!newIds.has(oldId)) newIds.set(oldId, nextId);
    return setAttr(properties, "id", nextId++);
  };
  const reglue = (glue: string) => patchAttrs(glue, { id: newIds.get(getAttr(glue, "id")) });
  return xmls
    .map((xml) => replaceElements(xml, "p:cNvPr", renumber))
    .map((xml) => replaceElements(replaceElements(xml, "a:stCxn", reglue), "a:endCxn", reglue));
}
