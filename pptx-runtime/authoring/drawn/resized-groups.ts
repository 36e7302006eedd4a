/** Keeps the icons and numbered circles in groups from being squashed when agents make a group narrower. */
import { maxOf } from "../../../shared/index.ts";
import { collectNodeInfos, findNodeInfo, hasText, type NodeInfo, rightOf } from "../../analysis/index.ts";
import type { EditScript } from "../../ops/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { nodeOp } from "../node-ops.ts";
import { boxIn } from "./sent-texts.ts";

/**
 * The maximum size of a mark, relative to the page's shorter side. Larger squares are cards, which are resized with
 * their group.
 */
const MAX_MARK = 0.15;
/** The maximum width of the column that only contains marks, at the left of a group, relative to the group. */
const MAX_COLUMN = 0.4;
const SAME_PX = 1;

/** Ops that restore the marks' proportions, and the texts' places beside them, after `sent`, which is in pixels. */
export function withRoundMarks(sent: readonly OpRecord[], slide: RenderSlide, slideIndex: number): OpRecord[] {
  const infos = collectNodeInfos(slide);
  const isSent = (info: NodeInfo) => sent.some((op) => findNodeInfo(infos, String(targetOf(op).el)) === info);
  return sent.flatMap((op) => {
    const box = op.op === "setTransform" ? boxIn(op.box) : undefined;
    const group = findNodeInfo(infos, String(targetOf(op).el));
    if (!box || group?.type !== "group" || group.rotation !== 0) return [];
    const [scaleX, scaleY] = [box.w / group.w, box.h / group.h];
    // The scale that changes less. The marks then also match a new one beside them.
    const scale = Math.abs(scaleX - 1) < Math.abs(scaleY - 1) ? scaleX : scaleY;
    const members = infos.filter((info) => info.groupId === group.id);
    const marks = members.filter((info) => isMark(info, slide));
    if (Math.abs(scaleX - scaleY) * group.w < SAME_PX) return [];
    const placeOf = placesAcross(group, box, marks, scale);
    const isShifted = (x: number) => Math.abs(placeOf(x) - box.x - scaleX * (x - group.x)) >= SAME_PX;
    const texts = members.filter(
      (info) => hasText(info) && info.rotation === 0 && [info.x, rightOf(info)].some(isShifted),
    );
    return [...new Set([...marks, ...texts])].flatMap((info) => {
      if (isSent(info)) return [];
      const [left, right] = [placeOf(info.x), placeOf(rightOf(info))];
      const [w, h] = marks.includes(info) ? [scale * info.w, scale * info.h] : [right - left, scaleY * info.h];
      const x = (left + right - w) / 2;
      const y = box.y + scaleY * (info.y + info.h / 2 - group.y) - h / 2;
      return nodeOp("setTransform", slideIndex, info, { absBox: { x, y, cx: w, cy: h }, rotDeg: info.rotation });
    });
  });
}

/** Like `withRoundMarks`, for a script that resizes groups. */
export function scriptWithRoundMarks<Script extends EditScript>(script: Script, slide: RenderSlide): Script {
  const offsetOf = ({ x, y, w, h }: PxRect) => ({ x, y, cx: w, cy: h });
  const sent = script.boxes.map((box) => ({ op: "setTransform", target: { el: box.id }, box: offsetOf(box) }));
  const restored = withRoundMarks(sent, slide, script.slideIndex).flatMap((op) => {
    const box = boxIn(op.absBox);
    return box ? { id: String(targetOf(op).el), groupId: String(op.group), ...box, rotation: Number(op.rotDeg) } : [];
  });
  return { ...script, boxes: [...script.boxes, ...restored] };
}

/**
 * Returns the new horizontal position for each position in a group. Marks on the left keep their distance from the
 * edge, and the elements beside them get the remaining width.
 */
function placesAcross(group: PxRect, box: PxRect, marks: readonly PxRect[], scale: number): (x: number) => number {
  const marked = maxOf(
    marks.map((mark) => rightOf(mark) - group.x),
    0,
  );
  const column = marked <= MAX_COLUMN * Math.min(group.w, box.w / scale) ? marked : 0;
  const beside = (box.w - scale * column) / (group.w - column);
  return (x) => {
    const at = x - group.x;
    return box.x + scale * Math.min(at, column) + beside * Math.max(0, at - column);
  };
}

/** Whether something is as small as an icon or a numbered circle, and has equal sides. */
export function isMark({ w, h }: PxRect, { widthPx, heightPx }: RenderSlide): boolean {
  return Math.abs(w - h) <= SAME_PX && w <= MAX_MARK * Math.min(widthPx, heightPx);
}
