/**
 * Shows a page as it will be after a batch of ops: without the elements that the batch deletes, and with all others in
 * their new positions. The elements that the batch adds are compared with this page.
 */
import { presetTextMargins, type Sides } from "../../../ooxml/drawing/portable.ts";
import { compact, isRecord } from "../../../shared/index.ts";
import { collectNodeInfos, findNodeInfo, nodeIndex } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { undistorted } from "./picture-frames.ts";
import { withRoundMarks } from "./resized-groups.ts";
import { boxIn } from "./sent-texts.ts";

/** The page without the elements that the batch deletes: agents often replace a list by cards. */
export function withoutDeleted(page: RenderSlide, ops: readonly OpRecord[]): RenderSlide {
  const deleted = [...targets(page, ops, "deleteElement").keys()];
  return deleted.length > 0 ? { ...page, nodes: page.nodes.filter((node) => !deleted.includes(node)) } : page;
}

/** The page with the elements that the batch moves or resizes, as when a row makes room for one more card. */
export function withMoved(page: RenderSlide, ops: readonly OpRecord[]): RenderSlide {
  const moved = targets(page, ops, "setTransform");
  const restored = [...withRoundMarks(ops, page, 0), ...undistorted(ops, page, 0)];
  const places = targets(page, restored, "setTransform");
  const crops = targets(page, restored, "setPictureSrcRect");
  /** A group's child that keeps its proportions, or an image that is cropped instead. */
  const inShape = (node: RenderNode, child: RenderNode, { x, y }: PxRect): RenderNode => {
    const place = boxIn(places.get(node)?.absBox);
    const placed = place ? inBox(child, { ...place, x: place.x - x, y: place.y - y }) : child;
    const srcRect = crops.get(node)?.srcRect;
    return placed.type === "picture" && isFourSided(srcRect) ? { ...placed, srcRect } : placed;
  };
  const nodes = page.nodes.map((node) => {
    const box = boxIn(moved.get(node)?.box);
    if (!box) return node;
    const placed = inShape(node, inBox(node, box), box);
    if (node.type !== "group" || placed.type !== "group") return placed;
    const children = placed.children.map((child, at) => inShape(node.children[at] ?? child, child, box));
    return { ...placed, children };
  });
  return moved.size > 0 ? { ...page, nodes } : page;
}

/** The elements that ops with this name change, each with its last op. */
function targets(page: RenderSlide, ops: readonly OpRecord[], name: string): Map<RenderNode | undefined, OpRecord> {
  const infos = collectNodeInfos(page);
  const nodes = nodeIndex(page);
  return new Map(
    ops.flatMap((op) => {
      const info = op.op === name ? findNodeInfo(infos, String(targetOf(op).el)) : undefined;
      return info ? [[nodes.get(info.id), op] as const] : [];
    }),
  );
}

function isFourSided(value: unknown): value is Sides {
  return isRecord(value) && ["l", "t", "r", "b"].every((side) => typeof value[side] === "number");
}

function inBox(node: RenderNode, { x, y, w, h }: PxRect): RenderNode {
  const box = { ...node.box, x, y, w, h, centerX: x + w / 2, centerY: y + h / 2 };
  if (node.type === "group") {
    const [across, down] = [w / node.box.w, h / node.box.h];
    const children = node.children.map((child) => {
      const its = child.box;
      return inBox(child, { x: across * its.x, y: down * its.y, w: across * its.w, h: down * its.h });
    });
    return { ...node, box, children };
  }
  if (!isShapeNode(node)) return { ...node, box };
  const { presetGeometry, adjust, cornerRadiusPx, text } = node;
  const rounding = Math.min(w, h) / Math.min(node.box.w, node.box.h);
  const [before, after] = [node.box, box].map((each) => presetTextMargins(presetGeometry, each, adjust));
  const insets = text &&
    before &&
    after && {
      l: text.insets.l + after.l - before.l,
      t: text.insets.t + after.t - before.t,
      r: text.insets.r + after.r - before.r,
      b: text.insets.b + after.b - before.b,
    };
  return compact({
    ...node,
    box,
    cornerRadiusPx: cornerRadiusPx && cornerRadiusPx * rounding,
    text: text && insets ? { ...text, insets } : text,
  });
}
