/** Builds ops for elements in the form in which agents see them. */

import { EMU_PER_PX } from "../../shared/index.ts";
import { collectNodeInfos, editable, hasText, type NodeInfo, pxToEmu } from "../analysis/index.ts";
import type { EmuRect } from "../file/index.ts";
import type { OpName, OpRecord } from "../ops/index.ts";
import { GuidedError } from "../ops/portable.ts";
import type { PxRect, RenderSlide } from "../render/index.ts";

/** A rendered page and its place in the deck. */
export interface PageAt {
  readonly slide: RenderSlide;
  readonly slideIndex: number;
}

export function targetPages(slides: readonly RenderSlide[], indexes: readonly number[]): PageAt[] {
  return indexes.map((slideIndex) => {
    const slide = slides[slideIndex];
    if (!slide) throw new GuidedError(`target slideIndex ${slideIndex} is outside the deck.`);
    return { slide, slideIndex };
  });
}

/** The texts that ops can change. */
export function textNodes(slide: RenderSlide): NodeInfo[] {
  return collectNodeInfos(slide).filter((info) => editable(info) && hasText(info));
}

export function nodeOp(
  op: OpName,
  slideIndex: number,
  { id, groupId }: Pick<NodeInfo, "id" | "groupId">,
  fields: object,
): OpRecord {
  return { op, target: { slide: slideIndex, el: id }, ...(groupId && { group: groupId }), ...fields };
}

export function emuBox({ scale }: RenderSlide, { x, y, w, h }: PxRect): EmuRect {
  const emu = (px: number) => pxToEmu(px, EMU_PER_PX / scale);
  return { x: emu(x), y: emu(y), cx: emu(w), cy: emu(h) };
}

/** Changes the given sides of the element's box, in pixels of the page, and keeps its rotation. */
export function moveOp({ slide, slideIndex }: PageAt, node: NodeInfo, change: Partial<PxRect>): OpRecord {
  const box = emuBox(slide, { ...node, ...change });
  return nodeOp("setTransform", slideIndex, node, {
    ...(node.groupId ? { absBox: box } : { box }),
    rotDeg: node.rotation,
  });
}
