/**
 * Continues rows whose entries are all in one group. Nothing can be added to a group, so that it is dissolved and formed
 * again with the new entry.
 */
import { collectNodeInfos, type NodeInfo } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { GroupRenderNode, RenderNode, RenderSlide } from "../../render/index.ts";
import type { RowChanges } from "./changes.ts";
import { elementsIn, rowsOn } from "./row.ts";

/** With fewer entries, the group may be a single card with two lines. */
const LEAST = 3;

interface Opened {
  readonly group: NodeInfo;
  readonly members: readonly NodeInfo[];
  /** The page without the group, but with its members. */
  readonly page: RenderSlide;
}

/** The page with each of its groups dissolved that consists of a row and nothing else. */
export function openedGroups(page: RenderSlide): Opened[] {
  const groups = collectNodeInfos(page).filter(({ inGroup }) => !inGroup);
  return page.nodes.flatMap((node, at): Opened[] => {
    // Only single elements can be grouped again.
    if (node.type !== "group" || node.diagram || node.decoration || !isPlain(node)) return [];
    if (node.children.some(({ type }) => type === "group")) return [];
    const opened = {
      ...page,
      nodes: page.nodes.toSpliced(at, 1, ...node.children.map((child) => onPage(child, node))),
    };
    const infos = collectNodeInfos(opened);
    const members = infos.filter(({ inGroup }) => !inGroup).slice(at, at + node.children.length);
    const isRow = rowsOn(opened).some((row) => {
      const own = new Set(elementsIn(row));
      return row.entries.length >= LEAST && !row.isDoubtful && members.every((info) => own.has(info));
    });
    const group = groups[at];
    return isRow && group ? [{ group, members, page: opened }] : [];
  });
}

function isPlain({ box: { rotationDeg, flipH, flipV } }: GroupRenderNode): boolean {
  return rotationDeg === 0 && !flipH && !flipV;
}

function onPage(child: RenderNode, { box: { x, y } }: GroupRenderNode): RenderNode {
  const { box } = child;
  return {
    ...child,
    box: { ...box, x: box.x + x, y: box.y + y, centerX: box.centerX + x, centerY: box.centerY + y },
  };
}

/** The changes to a row in a group, if all ops add elements that continue it. */
export function changesInGroup(
  sent: readonly OpRecord[],
  page: RenderSlide,
  changesOn: (opened: RenderSlide) => RowChanges,
): RowChanges | undefined {
  if (!sent.every(({ op }) => op === "addElement")) return undefined;
  for (const { group, members, page: opened } of openedGroups(page)) {
    const { ops, making, shaping, notices } = changesOn(opened);
    const all = [...making, ...ops.values(), ...shaping];
    const models = new Set(members.map(({ id }) => id));
    // What stays as it was sent would be hidden behind the new group.
    if (!sent.every((op) => ops.has(op)) || !all.some(({ copyOf }) => models.has(String(copyOf)))) continue;
    const deleted = new Set(all.flatMap((op) => (op.op === "deleteElement" ? String(targetOf(op).el) : [])));
    const added = all.flatMap(({ op, clientRef }) => (op === "addElement" && clientRef ? `@${clientRef}` : []));
    const slide = sent[0] && targetOf(sent[0]).slide;
    const els = [...members.flatMap(({ id }) => (deleted.has(id) ? [] : id)), ...new Set(added)];
    return {
      ops,
      making: [{ op: "ungroupElement", target: { slide, el: group.id } }, ...making],
      shaping: [...shaping, { op: "groupElements", target: { slide }, els }],
      notices: [...notices, "Its row is a group, which was formed again with it and has another id."],
    };
  }
  return undefined;
}
