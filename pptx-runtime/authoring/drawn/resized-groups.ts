/** Keeps the icons and numbered circles in groups from being squashed when agents make a group narrower. */
import { collectNodeInfos, findNodeInfo, type NodeInfo } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { nodeOp } from "../node-ops.ts";
import { boxIn } from "./sent-texts.ts";

/** In shares of the page's shorter side: the largest mark. A larger square is a card, which is resized with its group. */
const MAX_MARK = 0.15;
const SAME_PX = 1;

/** Ops that restore the marks' proportions after those in `sent`, which are in pixels. */
export function withRoundMarks(sent: readonly OpRecord[], slide: RenderSlide, slideIndex: number): OpRecord[] {
  const infos = collectNodeInfos(slide);
  const isSent = (info: NodeInfo) => sent.some((op) => findNodeInfo(infos, String(targetOf(op).el)) === info);
  return sent.flatMap((op) => {
    const box = op.op === "setTransform" ? boxIn(op.box) : undefined;
    const group = findNodeInfo(infos, String(targetOf(op).el));
    if (!box || group?.type !== "group" || group.rotation !== 0) return [];
    const [scaleX, scaleY] = [box.w / group.w, box.h / group.h];
    // The scale that changes less: the size then also fits that of a new mark beside these.
    const scale = Math.abs(scaleX - 1) < Math.abs(scaleY - 1) ? scaleX : scaleY;
    const marks = infos.filter((info) => info.groupId === group.id && isMark(info, slide) && !isSent(info));
    if (Math.abs(scaleX - scaleY) * group.w < SAME_PX) return [];
    return marks.map((mark) => {
      const [w, h] = [scale * mark.w, scale * mark.h];
      const x = box.x + scaleX * (mark.x + mark.w / 2 - group.x) - w / 2;
      const y = box.y + scaleY * (mark.y + mark.h / 2 - group.y) - h / 2;
      return nodeOp("setTransform", slideIndex, mark, { absBox: { x, y, cx: w, cy: h }, rotDeg: mark.rotation });
    });
  });
}

function isMark({ w, h }: PxRect, { widthPx, heightPx }: RenderSlide): boolean {
  return Math.abs(w - h) <= SAME_PX && w <= MAX_MARK * Math.min(widthPx, heightPx);
}
