/** Builds the ops for a page's edits. The router uses these functions for direct edits and gestures as well. */
import { compact } from "../../shared/index.ts";
import type { SizeEmu, SlidesArg } from "../contract/index.ts";
import type { OpName, OpRecord } from "../ops/index.ts";
import { canonicalStroke, frameInEmu } from "./view-units.ts";

export interface ElementAddress {
  readonly slideIndex: number;
  readonly sourceId: string;
  readonly groupId?: string;
}

/** `slide` is its place or its id. */
export function slideOp(op: OpName, slide: number | string, fields?: object): OpRecord {
  return compact({ op, target: { slide }, ...fields });
}

export function elementOp(op: OpName, { slideIndex, sourceId, groupId }: ElementAddress, fields?: object): OpRecord {
  return compact({ op, target: compact({ slide: slideIndex, el: sourceId, group: groupId || undefined }), ...fields });
}

export function addElementOp(element: SlidesArg<"addElement">, slideSize: SizeEmu): OpRecord {
  const { slideIndex, kind, text, paragraphs, fillColor, stroke } = element;
  return slideOp("addElement", slideIndex, {
    kind,
    offset: frameInEmu(element, slideSize),
    paragraphs: paragraphs ?? text?.split("\n").map((line) => ({ runs: [{ text: line }] })),
    fill: fillColor || undefined,
    stroke: stroke && canonicalStroke(stroke),
  });
}

/** A page doesn't know a group's own coordinates, so the frame of a group's child is in those of the slide, too. */
export function editTransformOp(edit: SlidesArg<"editTransform">, slideSize: SizeEmu): OpRecord {
  return elementOp("setTransform", edit, {
    [edit.groupId ? "absBox" : "box"]: frameInEmu(edit, slideSize),
    rotDeg: edit.rotationDeg,
  });
}

export function deleteElementOp(element: SlidesArg<"deleteElement">): OpRecord {
  return elementOp("deleteElement", element);
}

export function shapeAdjustOp(edit: SlidesArg<"setShapeAdjust">): OpRecord {
  return elementOp("setShapeAdjust", edit, { adjust: edit.adjust });
}
