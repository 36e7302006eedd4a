/**
 * Keeps images from being squashed when their card gets other proportions. Pictures that fill the card's width or height go
 * on doing so, and are cropped. All others keep their proportions.
 */
import { clamp, compact } from "../../../shared/index.ts";
import { collectNodeInfos, findNodeInfo, liesWithin, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { nodeOp } from "../node-ops.ts";
import { fills, placedIn } from "./next-in-row.ts";
import { isMark } from "./resized-groups.ts";
import { boxIn } from "./sent-texts.ts";

/** In px: how far a picture may be from the edges of the card that it fills. */
const TOUCHING_PX = 2;
/** The smallest change of a picture's proportions, and of its crop, that can be seen. */
const SEEN = 0.005;

/** Whether a picture reaches from one edge of a card to the opposite one. */
export function fillsCard(info: NodeInfo, page: RenderSlide): boolean {
  const node = nodeIndex(page).get(info.id);
  // A round picture would become an oval.
  if (node?.type !== "picture" || (node.clip && !("cornerRadiusPx" in node.clip)) || info.rotation !== 0) return false;
  return collectNodeInfos(page).some((card) => {
    const isCard = card.type === "shape" && !card.locked && (card.fill ?? card.strokeColor) !== undefined;
    return isCard && liesWithin(info, card, TOUCHING_PX) && fills(info, card);
  });
}

/** The crop with which a picture isn't distorted in a new box. Undefined if it can stay as it is. */
export function cropFor(info: NodeInfo, box: PxRect, page: RenderSlide): { srcRect: object | null } | undefined {
  const node = nodeIndex(page).get(info.id);
  const wider = box.w / box.h / (info.w / info.h);
  if (node?.type !== "picture") return undefined;
  // The picture may have been cropped for its card in the same batch, after it was copied.
  if (Math.abs(wider - 1) < SEEN) return node.srcRect && { srcRect: node.srcRect };
  const { l, t, r, b } = node.srcRect ?? { l: 0, t: 0, r: 0, b: 0 };
  const shown = { w: 1 - l - r, h: 1 - t - b };
  // The image is only enlarged if it has nothing more to show at its sides.
  const w = Math.min(1, wider * shown.w);
  const h = (shown.h * w) / (wider * shown.w);
  const [left, top] = [clamp(l + (shown.w - w) / 2, 0, 1 - w), clamp(t + (shown.h - h) / 2, 0, 1 - h)];
  const srcRect = { l: left, t: top, r: 1 - left - w, b: 1 - top - h };
  return { srcRect: Object.values(srcRect).every((share) => share < SEEN) ? null : srcRect };
}

/** Ops for the pictures whose cards or groups `sent` resizes. It is in pixels. */
export function undistorted(sent: readonly OpRecord[], slide: RenderSlide, slideIndex: number): OpRecord[] {
  const infos = collectNodeInfos(slide);
  const sentInfos = sent.map((op) => findNodeInfo(infos, String(targetOf(op).el)));
  return sent.flatMap((op, at) => {
    const [info, box] = [sentInfos[at], op.op === "setTransform" ? boxIn(op.box) : undefined];
    if (!info || !box || info.rotation !== 0) return [];
    const crop = (picture: NodeInfo, to: PxRect) => {
      const target = compact({ slide: slideIndex, el: picture.id, group: picture.groupId });
      const own = cropFor(picture, to, slide);
      return own ? [{ op: "setPictureSrcRect", target, ...own }] : [];
    };
    if (info.type !== "group") return fillsCard(info, slide) ? crop(info, box) : [];
    const [x, y] = [box.w / info.w, box.h / info.h];
    if (Math.abs(x / y - 1) < SEEN) return [];
    return infos.flatMap((member) => {
      const isOpen = member.groupId === info.id && member.type === "picture" && !sentInfos.includes(member);
      if (!isOpen || isMark(member, slide)) return [];
      const stretched = {
        x: box.x + x * (member.x - info.x),
        y: box.y + y * (member.y - info.y),
        w: x * member.w,
        h: y * member.h,
      };
      if (fillsCard(member, slide)) return crop(member, stretched);
      const place = placedIn(member, info, box);
      const absBox = { x: place.x, y: place.y, cx: place.w, cy: place.h };
      return [nodeOp("setTransform", slideIndex, member, { absBox, rotDeg: member.rotation })];
    });
  });
}
