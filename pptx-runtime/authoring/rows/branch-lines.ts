/** Lets each entry of a row have one line from the point where those of the others begin. */
import { type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import { connectionSitesOf, LINE_KINDS } from "../../file/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { boxesOf } from "../drawn/sent-texts.ts";
import { emuBox } from "../node-ops.ts";
import { type Batch, copying, offsetOf } from "./batch.ts";
import type { Branch, Point } from "./branches.ts";
import { boxAt, deletion, isSame, type NewRow } from "./layout.ts";
import type { LinkChanges, NameOf } from "./links.ts";
import type { Part } from "./series.ts";

/** In px: the maximum distance between the end of an attached line and the shape's connection site. */
const ATTACHED_PX = 2;
/** In px: how far from the others an agent may let its line begin. */
const NEAR_PX = 20;

interface Led {
  readonly part: Part;
  readonly branch: Branch;
  readonly at: number;
}

/** Moves the lines to entries that have other places, copies one for each new entry, and deletes those left over. */
export function branchChanges(next: NewRow, nameOf: NameOf = (part) => part.info.id): LinkChanges {
  const { row, batch, entries } = next;
  const ops = new Map<OpRecord, OpRecord>();
  const gone: NodeInfo[] = [];
  const shaping = row.slots.flatMap((slot) => {
    const led = slot.flatMap((part, at): Led[] => (part?.branch ? [{ part, branch: part.branch, at }] : []));
    const left = led.filter(({ branch }) => !batch.deleted.has(branch.line));
    gone.push(
      ...left
        .filter(({ at }) => !entries.some((entry) => entry.at === at && !entry.drawn))
        .map(({ branch }) => branch.line),
    );
    const elbow = left.find(({ branch }) => /^bent/.test(presetOf(branch.line, batch) ?? ""));
    return entries.flatMap(({ at, drawn }, index) => {
      const own = drawn ? (elbow ?? left[0]) : left.find((each) => each.at === at);
      const part = slot[at];
      if (!own || !part) return [];
      const { line } = own.branch;
      const box = boxAt(next, part, part.info, index);
      const ends = (el: string) => leading(own, box, drawn ? `@${nameOf(part, index)}` : part.info.id, el, batch);
      if (!drawn) {
        if (isSame(box, part.info) && !batch.moved.has(line)) return [];
        // Among elbows, only the line that leads straight on is a straight one.
        const prst = elbow && presetOf(elbow.branch.line, batch);
        const isBent = prst === undefined || presetOf(line, batch) === prst;
        const bending = { op: "setShapeGeometry", target: { slide: batch.slide, el: line.id }, prst };
        return [...(isBent ? [] : [bending]), ends(line.id)];
      }
      const op = sentBranch(
        own.branch,
        drawn.map((each) => each.op),
        [...ops.keys()],
        batch,
      );
      const clientRef = String(op?.clientRef ?? `branch-${batch.page.slideId}-${line.id}-${index}`);
      const copy = copying(batch, line, line, clientRef);
      if (op) ops.set(op, { ...copy, offset: offsetOf(line) });
      return [...(op ? [] : [copy]), ends(`@${clientRef}`)];
    });
  });
  return { ops, shaping: [...shaping, ...gone.map((info) => deletion(info, batch))], gone };
}

function presetOf(line: NodeInfo, { page }: Batch): string | undefined {
  const node = nodeIndex(page).get(line.id);
  return node && isShapeNode(node) ? node.presetGeometry : undefined;
}

/** The op that lets a line end on an element with this box, and attaches it where the others are attached. */
function leading({ branch, part }: Led, box: PxRect, target: string, el: string, batch: Batch): OpRecord {
  const { root, isFromRoot, place } = branch;
  const pointOf = ({ x, y }: Point) => {
    const own = emuBox(batch.page, { x, y, w: 0, h: 0 });
    return { x: own.x, y: own.y };
  };
  const end = { x: box.x + place.x * box.w, y: box.y + place.y * box.h };
  const site = siteAt(
    { x: part.info.x + place.x * part.info.w, y: part.info.y + place.y * part.info.h },
    part.info,
    batch,
  );
  const head = batch.infos.flatMap((info) => {
    const idx = info === branch.line || info.inGroup ? undefined : siteAt(root, info, batch);
    return idx === undefined ? [] : [{ targetId: info.id, idx }];
  })[0];
  const ends = [
    { point: pointOf(root), glue: head },
    { point: pointOf(end), glue: site === undefined ? undefined : { targetId: target, idx: site } },
  ];
  const [start, finish] = isFromRoot ? ends : ends.toReversed();
  return {
    op: "setConnectorEndpoints",
    target: { slide: batch.slide, el },
    p1: start?.point,
    p2: finish?.point,
    ...(start?.glue && { start: start.glue }),
    ...(finish?.glue && { end: finish.glue }),
  };
}

/** The connection site of a shape at a point. */
function siteAt(point: Point, info: NodeInfo, { page }: Batch): number | undefined {
  const node = nodeIndex(page).get(info.id);
  if (!node || !isShapeNode(node) || node.line) return undefined;
  return connectionSitesOf(node.presetGeometry).find(
    ({ x, y }) =>
      Math.abs(info.x + x * info.w - point.x) <= ATTACHED_PX && Math.abs(info.y + y * info.h - point.y) <= ATTACHED_PX,
  )?.idx;
}

/** The agent's op that draws a line from the same point, or to the same place on the new entry. */
function sentBranch(
  { root, place }: Branch,
  drawn: readonly OpRecord[],
  taken: readonly OpRecord[],
  { sent }: Batch,
): OpRecord | undefined {
  const ends = boxesOf(drawn).map(([, { x, y, w, h }]) => ({ x: x + place.x * w, y: y + place.y * h }));
  const isNear = (at: number, sides: readonly number[]) => sides.some((side) => Math.abs(side - at) <= NEAR_PX);
  const found = boxesOf(sent).find(([op, { x, y, w, h }]) => {
    const isLine = op.op === "addElement" && LINE_KINDS.has(String(op.kind)) && !taken.includes(op);
    return isLine && [root, ...ends].some((point) => isNear(point.x, [x, x + w]) && isNear(point.y, [y, y + h]));
  });
  return found?.[0];
}
