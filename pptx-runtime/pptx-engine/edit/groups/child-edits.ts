/** The place and the outline of a group's child, which a top-level element leaves to its dirty flags. */
import { strokePatchToModel } from "../../document/index.ts";
import { type EmuRect, isShapeOrPicture, type SlideModel } from "../../model/index.ts";
import { fromDegrees, patchElementStroke, patchElementXfrm, type StrokePatch } from "../../patch/index.ts";
import { findGroupChild, rewriteGroupChild } from "./children.ts";

/** `box` is in the group's child space. The child keeps its flips. */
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

/** Null removes the outline. */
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
