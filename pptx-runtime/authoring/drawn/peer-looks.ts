/** Gives an element that an agent adds to a row or column of similar ones their looks. */
import { compact, groupBy } from "../../../shared/index.ts";
import {
  collectNodeInfos,
  hasText,
  isMostlyBold,
  layoutOf,
  type NodeInfo,
  nodeIndex,
  rightOf,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { boxOf, runsOf, textOf, withRunLooks } from "./sent-texts.ts";

const SAME_EDGE_PX = 4;
const SAME_SIZE_PX = 1;
/** How much wider an element may be than its neighbour in a row, or in a column. */
const WIDER = { inRow: 1.6, inColumn: 1.2 };

/**
 * Completes the looks that an op leaves open by those of its peers. These are two or more elements of the same kind
 * that are in its row or column and look alike.
 */
export function likePeers(op: OpRecord, page: RenderSlide): OpRecord {
  const box = op.op === "addElement" && !String(op.kind).startsWith("line") ? boxOf(op) : undefined;
  if (!box) return op;
  const isWritten = textOf(op.paragraphs).trim() !== "";
  const isAlike = ({ type, fill }: NodeInfo) =>
    op.kind === "textbox" ? !fill && (type === "text" || type === "shape") : type === "shape";
  const peers = collectNodeInfos(page).filter(
    (info) => isAlike(info) && !info.locked && !info.inGroup && hasText(info) === isWritten && isInLine(info, box),
  );
  const looks = groupBy(peers, ({ fill, textColor, fontSizePx }) => JSON.stringify([fill, textColor, fontSizePx]));
  const sentPx = Number(Array.isArray(op.paragraphs) ? runsOf(op.paragraphs[0])[0]?.fontSize : undefined);
  // In a row or column of headings with descriptions, the size tells which of the two was added.
  const isOfSize = ([peer]: readonly NodeInfo[]) => Math.abs((peer?.fontSizePx ?? sentPx) - sentPx) <= SAME_SIZE_PX;
  const alike = [...looks.values()].sort((a, b) => Number(isOfSize(b)) - Number(isOfSize(a)) || b.length - a.length);
  const [peer, another] = alike[0] ?? [];
  return peer && another ? withLooksOf(peer, op, page) : op;
}

function isInLine(one: PxRect, other: PxRect): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) <= SAME_EDGE_PX;
  const wider = Math.max(one.w, other.w) / Math.min(one.w, other.w);
  const isBelow = isNear(one.x, other.x) || isNear(rightOf(one), rightOf(other));
  return (isNear(one.y, other.y) && wider <= WIDER.inRow) || (isBelow && wider <= WIDER.inColumn);
}

function withLooksOf(peer: NodeInfo, op: OpRecord, page: RenderSlide): OpRecord {
  const fill = op.fill || op.stroke ? undefined : peer.fill;
  const dressed = { ...op, ...compact({ fill }) };
  const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs : [];
  // On a different fill, the peers' text colour may not be readable.
  const color = peer.fill === dressed.fill ? peer.textColor : undefined;
  if (paragraphs.length !== 1) return withRunLooks(dressed, { color });
  const words = layoutOf(nodeIndex(page).get(peer.id));
  const bold = words !== undefined && isMostlyBold(words) ? true : undefined;
  const aligned = { ...dressed, paragraphs: paragraphs.map((one) => ({ align: peer.align ?? "left", ...one })) };
  return withRunLooks(aligned, { color, fontSize: peer.fontSizePx, bold });
}
