/** What a batch of ops does with the elements that a page has. */
import { collectNodeInfos, findNodeInfo, type NodeInfo, nodeIndex, roomOf } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { isMark } from "../drawn/resized-groups.ts";
import { boxIn } from "../drawn/sent-texts.ts";
import { emuBox } from "../node-ops.ts";
import { placeIn } from "./places.ts";

const SAME_PX = 1;
/** The most letters in a mark such as "02" or "Q3". */
const MARK_LETTERS = 3;
/** What has edges at its sides is a card, unless it is as small as a mark. */
const BOXES = /rect/i;

export interface Batch {
  readonly page: RenderSlide;
  /** The page as the agent names it. */
  readonly slide: unknown;
  readonly sent: readonly OpRecord[];
  readonly infos: readonly NodeInfo[];
  readonly moved: ReadonlyMap<NodeInfo, PxRect>;
  readonly deleted: ReadonlySet<NodeInfo>;
}

export function batchOf(sent: readonly OpRecord[], page: RenderSlide): Batch {
  const infos = collectNodeInfos(page);
  const targets = sent.flatMap((op) => {
    const info = findNodeInfo(infos, String(targetOf(op).el));
    return info ? [{ op, info }] : [];
  });
  const [first] = sent;
  return {
    page,
    slide: first && targetOf(first).slide,
    sent,
    infos,
    moved: new Map(
      targets.flatMap(({ op, info }) => {
        const box = op.op === "setTransform" ? (boxIn(op.absBox) ?? boxIn(op.box)) : undefined;
        return box ? [[info, box] as const] : [];
      }),
    ),
    deleted: new Set(targets.flatMap(({ op, info }) => (op.op === "deleteElement" ? info : []))),
  };
}

export function membersOf(group: NodeInfo, { infos }: Batch): NodeInfo[] {
  return infos.filter(({ groupId }) => groupId === group.id);
}

/** Whether an element shows an image. Some programs save pictures as shapes that have the image as their fill. */
export function showsImage({ id }: NodeInfo, { page }: Batch): boolean {
  const node = nodeIndex(page).get(id);
  return node?.type === "picture" || (node !== undefined && isShapeNode(node) && node.fill.kind === "image");
}

/** Whether an element would look squashed with other proportions: a picture, a circle, or a small square with a number. */
export function isPicture(info: NodeInfo, { page }: Batch): boolean {
  if (info.type === "picture" || info.type === "group") return info.type === "picture";
  const node = nodeIndex(page).get(info.id);
  const preset = node && isShapeNode(node) ? node.presetGeometry : undefined;
  const isRound = preset !== undefined && !BOXES.test(preset) && Math.abs(info.w - info.h) <= SAME_PX;
  return isRound || (isMark(info, page) && info.text.trim().length <= MARK_LETTERS);
}

/** An element's box after the batch. In a group that becomes wider or narrower, icons keep their proportions. */
export function boxNow(info: NodeInfo, batch: Batch): PxRect {
  const { infos, moved } = batch;
  const own = moved.get(info);
  if (own) return own;
  const group = info.groupId ? infos.find(({ id }) => id === info.groupId) : undefined;
  const to = group && moved.get(group);
  if (!group || !to) return roomOf(info);
  const box = placeIn(roomOf(info), group, to, isPicture(info, batch));
  return { ...box, y: box.y + to.y - group.y };
}

/** The op that gives an element another box, in the engine's units. `el` and `group` may be references to copies. */
export function placing(
  { page, slide }: Batch,
  info: NodeInfo,
  box: PxRect,
  { el, group }: { readonly el: string; readonly group?: string | undefined },
): OpRecord {
  // The box of a turned element is that from before it was turned.
  const isUpright = info.rotation % 180 === 0;
  const { w, h } = isUpright ? box : info;
  const own = emuBox(page, { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h });
  return {
    op: "setTransform",
    target: { slide, el },
    ...(group ? { group, absBox: own } : { box: own }),
    rotDeg: info.rotation,
  };
}

/** The op that copies an element, in the engine's units. */
export function copying({ page, slide }: Batch, info: NodeInfo, box: PxRect, clientRef: string): OpRecord {
  return { op: "addElement", target: { slide }, kind: "rect", offset: emuBox(page, box), copyOf: info.id, clientRef };
}

/** A box as the fields of agents' ops have it. */
export function offsetOf({ x, y, w, h }: PxRect): { x: number; y: number; cx: number; cy: number } {
  return { x, y, cx: w, cy: h };
}
