/** Edits the transform and the outline of a group's child, and applies edits for top-level elements to it. */
import { DIRTY_FLAGS, patchedElementXml, strokePatchToModel } from "../../document/index.ts";
import { type EmuRect, isShapeOrPicture, type SlideModel } from "../../model/index.ts";
import { fromDegrees, patchElementStroke, patchElementXfrm, type StrokePatch } from "../../patch/index.ts";
import { findGroupChild, rewriteGroupChild } from "./children.ts";

/** Moves and resizes a child, which keeps its flips. `box` is in the group's coordinates. */
export function editGroupChildTransform(
  slide: SlideModel,
  groupId: string,
  childId: string,
  box: EmuRect,
  rotationDeg: number,
): boolean {
  const found = findGroupChild(slide, groupId, childId);
  if (!found) return false;
  const { child } = found;
  const transform = { ...child.transform, offset: { ...box }, rot: fromDegrees(rotationDeg) };
  if (!rewriteGroupChild(slide, found, (xml) => patchElementXfrm({ type: child.type, transform }, xml))) return false;
  child.transform = transform;
  return true;
}

/** Changes the outline of a child. Null removes it. */
export function editGroupChildStroke(
  slide: SlideModel,
  groupId: string,
  childId: string,
  patch: StrokePatch | null,
): boolean {
  const found = findGroupChild(slide, groupId, childId);
  if (!found || !isShapeOrPicture(found.child)) return false;
  if (!rewriteGroupChild(slide, found, (xml) => patchElementStroke(xml, patch))) return false;
  if (patch) found.child.stroke = strokePatchToModel(patch, found.child.stroke);
  else delete found.child.stroke;
  return true;
}

/**
 * Applies an edit for top-level elements to a child. For that time, the child has its own XML, and is the only element
 * of a temporary slide.
 */
export function editChildAsElement(
  slide: SlideModel,
  groupId: string,
  childId: string,
  edit: (alone: SlideModel) => boolean,
): boolean {
  const found = findGroupChild(slide, groupId, childId);
  if (!found) return false;
  const { child } = found;
  const { anchor } = child;
  return rewriteGroupChild(slide, found, (originalXml) => {
    child.anchor = { ...anchor, originalXml };
    try {
      return edit({ ...slide, elements: [child] }) ? patchedElementXml(child) : null;
    } finally {
      child.anchor = anchor;
      for (const flag of DIRTY_FLAGS) delete child[flag];
    }
  });
}
