/** Finds a shape to edit, on the slide or in a group. */
import { foldElement } from "../../document/index.ts";
import { isShapeElement, type ShapeElement, type SlideModel, shapeById } from "../../model/index.ts";
import { findGroupChild, rewriteGroupChild, sliceOfChild } from "../groups/children.ts";
import type { Rewrite } from "../rewrite.ts";

export interface ShapeTarget {
  readonly shape: ShapeElement;
  /** Changes the shape's XML and marks the slide as changed. Returns false if `rewrite` returns null. */
  rewrite(rewrite: Rewrite): boolean;
}

/**
 * Finds a shape. With `groupId`, the id is that of a direct child of this group. Undefined if there is no such shape,
 * or its XML can't be edited.
 */
export function findShapeTarget(slide: SlideModel, id: string, groupId?: string): ShapeTarget | undefined {
  if (groupId === undefined) {
    const shape = shapeById(slide, id);
    return shape && { shape, rewrite: (rewrite) => foldElement(slide, shape, rewrite) };
  }
  const found = findGroupChild(slide, groupId, id);
  if (!found || !isShapeElement(found.child) || !sliceOfChild(found.group, found.child)) return undefined;
  return { shape: found.child, rewrite: (rewrite) => rewriteGroupChild(slide, found, rewrite) };
}
