/**
 * Finds what the entries of a row show besides their words: pictures, symbols and drawn icons. A new entry has these from
 * its neighbour, unless the agent draws its own.
 */
import { mapValues } from "../../../shared/index.ts";
import { areaOf, centreInside, hasText, intersectionArea, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import { LINE_KINDS } from "../../file/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderNode } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { boxesOf, paragraphsOf, textOf, withRunLooks } from "../drawn/sent-texts.ts";
import { type Batch, membersOf, offsetOf, showsImage } from "./batch.ts";
import { readableOn } from "./colors.ts";
import { type Leaf, leavesOf } from "./joining.ts";
import type { Row } from "./row.ts";
import { hasWords, turned } from "./series.ts";
import { isContent } from "./shown-values.ts";

/** How much larger an icon may be than the one in whose place it is. */
const LARGER = 2.5;
/** The minimum share that a shape with words has in common with the icon for which it stands. */
const COVERING = 0.6;
/** The size of a single sign on an icon, relative to its shorter side. */
const SIGN = 0.4;

/** The icons by which an entry differs from others. Those that all entries share fit a new one as well. */
export function ownIcons(row: Row, entry: number, batch: Batch): Leaf[] {
  const peers = row.entries.flatMap((_, at) => iconsOf(row, at, batch));
  return iconsOf(row, entry, batch).filter(({ info, role }) => {
    const own = shownBy(info, batch);
    return peers.some((peer) => peer.role === role && shownBy(peer.info, batch) !== own);
  });
}

/** The icons that another entry has as well, although they differ in the row. */
function repeatedIcons(row: Row, entry: number, batch: Batch): Leaf[] {
  const others = row.entries.flatMap((_, at) => (at === entry ? [] : iconsOf(row, at, batch)));
  return ownIcons(row, entry, batch).filter(({ info, role }) => {
    const own = shownBy(info, batch);
    return others.some((other) => other.role === role && shownBy(other.info, batch) === own);
  });
}

/**
 * Lets icons that the agent draws replace those that an entry has from its neighbour. It may send them after the entry,
 * whose answer tells it that they are repeated.
 */
export function replacedIcons(rows: readonly Row[], batch: Batch, taken: ReadonlyMap<OpRecord, OpRecord>) {
  const { sent, deleted, slide } = batch;
  const drawn = boxesOf(sent).filter(([op]) => isDrawnIcon(op) && !taken.has(op));
  const repeated = (drawn.length > 0 ? rows : []).flatMap((row) =>
    row.entries.flatMap((entry, at) =>
      repeatedIcons(row, at, batch).map((icon) => ({ ...icon, entry: turned(entry, row.axis) })),
    ),
  );
  const icons = [...new Map(repeated.map((icon) => [icon.info, icon])).values()];
  const ops = new Map<OpRecord, OpRecord>();
  const shaping: OpRecord[] = [];
  const inGroups = new Map<NodeInfo, Map<NodeInfo, string[]>>();
  for (const { info, part, entry } of icons.filter((icon) => !deleted.has(icon.info))) {
    const own = drawn.filter(([op, box]) => !ops.has(op) && isIconIn(op, box, info, entry));
    const [photo] = own.length === 1 && part.info === info && isInShape(info, batch) ? own : [];
    if (photo?.[0].op === "addPicture" && photo[0].clientRef === undefined) {
      ops.set(photo[0], inFrameOf(info.id, info, photo[0]));
      continue;
    }
    if (own.length === 0) continue;
    for (const [op, box] of own) ops.set(op, inPlace(op, movedAlong(box, box, info), batch));
    const names = own.map(([op]) => `@${iconName(op, batch)}`);
    if (part.info === info) shaping.push({ op: "deleteElement", target: { slide, el: info.id } });
    else inGroups.set(part.info, new Map([...(inGroups.get(part.info) ?? []), [info, names]]));
  }
  const regrouping = [...inGroups].flatMap(([group, replaced]) => regrouped(batch, group, replaced, ({ id }) => id));
  return { ops, shaping, regrouping };
}

/** Whether a picture has a shape, such as a circle. Others may be logos, of which nothing may be cropped. */
export function isInShape({ id }: NodeInfo, { page }: Batch): boolean {
  const node = nodeIndex(page).get(id);
  return node?.type === "picture" && node.clip !== undefined;
}

/** The op that shows a sent image in an existing picture, which keeps its frame, such as a circle. */
export function inFrameOf(el: string, box: PxRect, { clientRef: _, ...adding }: OpRecord): OpRecord {
  return { ...adding, op: "replacePicture", target: { slide: targetOf(adding).slide, el }, offset: offsetOf(box) };
}

/**
 * The op that draws an icon in this box. `fill` is its colour if the agent sends none. A sign on it is large and in its
 * middle, unless the agent has formatted it.
 */
export function inPlace(op: OpRecord, box: PxRect, batch: Batch, fill?: string): OpRecord {
  const look = op.op === "addElement" && fill ? { fill } : {};
  const placed: OpRecord = { ...look, ...op, offset: offsetOf(box), clientRef: iconName(op, batch) };
  if (!isWritten(op)) return placed;
  const color = typeof placed.fill === "string" ? (readableOn(placed.fill, "#FFFFFF") ?? "#FFFFFF") : undefined;
  const paragraphs = paragraphsOf(op).map((paragraph) => ({ align: "center", ...paragraph }));
  return withRunLooks({ ...placed, paragraphs }, { color, fontSize: Math.round(SIGN * Math.min(box.w, box.h)) });
}

/** Tells the agent which icons of a new entry are those of the one beside it, and where they are. */
export function repeatedNotice(
  repeated: readonly { readonly info: NodeInfo; readonly box: PxRect }[],
  batch: Batch,
): string {
  const isPhoto = ({ info }: { readonly info: NodeInfo }) => showsImage(info, batch);
  const placesOf = (icons: typeof repeated) =>
    icons
      .map(({ box: { x, y, w, h } }) => mapValues({ x, y, w, h }, Math.round))
      .map(({ x, y, w, h }) => `at ${x},${y} in ${w}×${h}`)
      .join(" and ");
  const photos = repeated.filter(isPhoto);
  const drawn = repeated.filter((icon) => !isPhoto(icon));
  return [
    photos.length > 0
      ? ` Its picture is still that of the entry beside it, which shows somebody or something else: add the right one, or a shape with an initial, ${placesOf(photos)}, and it will replace this one. If you have none, tell the user that the picture has to be replaced.`
      : "",
    drawn.length > 0
      ? ` Its icon is that of the entry beside it and may mean something else: draw one that fits ${placesOf(drawn)}, and it will replace this one.`
      : "",
  ].join("");
}

/** The reference to an icon that the agent draws. */
export function iconName(op: OpRecord, { page, sent }: Batch): string {
  return String(op.clientRef ?? `icon-${page.slideId}-${sent.indexOf(op)}`);
}

/** A box that keeps its place beside another one, which moves. */
export function movedAlong(box: PxRect, from: PxRect, to: PxRect): PxRect {
  return {
    ...box,
    x: box.x + to.x + to.w / 2 - from.x - from.w / 2,
    y: box.y + to.y + to.h / 2 - from.y - from.h / 2,
  };
}

/**
 * Puts other icons into a group. Its members can't be deleted while they are in it. `replaced` has the elements that ops
 * name as the new icons.
 */
export function regrouped(
  batch: Batch,
  group: NodeInfo,
  replaced: ReadonlyMap<NodeInfo, readonly string[]>,
  nameOf: (info: NodeInfo) => string,
): OpRecord[] {
  const members = membersOf(group, batch);
  const { slide } = batch;
  const els = members.flatMap((info) => replaced.get(info) ?? nameOf(info));
  return [
    { op: "ungroupElement", target: { slide, el: nameOf(group) } },
    ...[...replaced.keys()].map((info) => ({ op: "deleteElement", target: { slide, el: nameOf(info) } })),
    // Only single elements can be grouped.
    ...(members.some(({ type }) => type === "group") ? [] : [{ op: "groupElements", target: { slide }, els }]),
  ];
}

/**
 * Whether an op draws an icon in the place of another one. It may be elsewhere in an `entry` that was moved meanwhile. A
 * shape with words, such as the initial of a person, has to cover that place.
 */
export function isIconIn(op: OpRecord, box: PxRect, place: PxRect, entry = place): boolean {
  const by = Math.sqrt(areaOf(box) / areaOf(place));
  if (!isDrawnIcon(op) || by > LARGER || by < 1 / LARGER) return false;
  return isWritten(op)
    ? op.kind !== "textbox" && intersectionArea(box, place) >= COVERING * Math.max(areaOf(box), areaOf(place))
    : centreInside(box, entry);
}

function isDrawnIcon({ op, kind }: OpRecord): boolean {
  return op === "addPicture" || (op === "addElement" && !LINE_KINDS.has(String(kind)));
}

function isWritten({ paragraphs }: OpRecord): boolean {
  return hasWords({ text: textOf(paragraphs) });
}

/** The elements of an entry without words on which nothing else of it lies. */
export function iconsOf(row: Row, entry: number, batch: Batch): Leaf[] {
  const leaves = row.slots.flatMap((slot, at): Leaf[] => {
    const part = slot[entry];
    if (!part) return [];
    // An icon may consist of several shapes.
    const isDrawn =
      part.info.type === "group" && !slot.some((each) => each && membersOf(each.info, batch).some(hasText));
    return isDrawn
      ? [{ info: part.info, part, role: `${at}` }]
      : leavesOf(row, entry, batch).filter((leaf) => leaf.part === part);
  });
  const isGround = ({ info }: Leaf) =>
    info.type !== "picture" &&
    leaves.some((other) => areaOf(other.info) < areaOf(info) && centreInside(other.info, info));
  return leaves.filter((leaf) => !isContent(leaf, row, batch) && !isGround(leaf));
}

/** What somebody sees in an icon, whatever its size and colour. */
function shownBy({ id, text }: NodeInfo, { page }: Batch): string {
  const drawingOf = (node: RenderNode | undefined): string => {
    if (node?.type === "picture") return String(node.dataUrl);
    if (node?.type === "group") return node.children.map(drawingOf).join();
    if (!node || !isShapeNode(node)) return "";
    return String(node.fill.kind === "image" ? node.fill.dataUrl : (node.presetGeometry ?? node.pathData));
  };
  return text.trim() || drawingOf(nodeIndex(page).get(id));
}
