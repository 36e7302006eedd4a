/** Describes a page for agents, with one record for each rendered node. */
import { compact, getOrCreate, maxOf, roundTo } from "../../../shared/index.ts";
import type { TextAlign } from "../../file/index.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { isBlank } from "../../render/portable.ts";
import { turnedBounds } from "../rectangles.ts";
import { type NodeColors, nodeColors } from "./node-colors.ts";
import { collidingToolIds, lastingIds, projectedNodeId } from "./node-ids.ts";
import { layoutOf, nodeText, runsOf } from "./node-text.ts";
import { renderedPt } from "./units.ts";

/** An element as agents see it, with its box in whole pixels of the page. */
export interface NodeInfo extends PxRect, NodeColors {
  readonly id: string;
  readonly type: RenderNode["type"];
  readonly text: string;
  /** The rotation in degrees. */
  readonly rotation: number;
  readonly inGroup?: true;
  /** The id of the group. Only set on the children of a top-level group; those of nested groups can't be edited. */
  readonly groupId?: string;
  /** The element is a SmartArt diagram, which is edited as a whole, or one of the shapes that show it. */
  readonly diagram?: true;
  /** The element belongs to the layout or master. */
  readonly locked?: true;
  /** The other ids that name this node alone. */
  readonly aliases?: string[];
  /** The font size of the largest run. */
  readonly fontSizePt?: number;
  readonly fontSizePx?: number;
  /** The alignment of the first paragraph; absent if that is simply left. */
  readonly align?: TextAlign;
  readonly autofit?: string;
  readonly fontScale?: number;
}

/** The result is cached, since a rendered slide never changes. */
const records = new WeakMap<readonly RenderNode[], readonly NodeInfo[]>();

/** The records of a page. Members of a group follow after it. */
export function collectNodeInfos({ nodes, scale }: Pick<RenderSlide, "nodes" | "scale">): readonly NodeInfo[] {
  return getOrCreate(records, nodes, () => {
    const collided = collidingToolIds(nodes);
    const collect = (node: RenderNode, group?: NodeInfo): NodeInfo[] => {
      const info = nodeInfo(node, group, scale, collided);
      return node.type === "group" ? [info, ...node.children.flatMap((child) => collect(child, info))] : [info];
    };
    return nodes.flatMap((node) => collect(node));
  });
}

/** The bounds of the element on the page, including its rotation. */
export function roomOf(info: NodeInfo): PxRect {
  return turnedBounds(info, info.rotation);
}

export function hasText({ text }: NodeInfo): boolean {
  return !isBlank(text);
}

/** Whether the element can be edited. */
export function editable({ locked, inGroup, groupId }: NodeInfo): boolean {
  return !locked && (!inGroup || groupId !== undefined);
}

/** A record's own id wins over another's alias. */
export function findNodeInfo(infos: readonly NodeInfo[], id: string): NodeInfo | undefined {
  return infos.find((info) => info.id === id) ?? infos.find(({ aliases }) => aliases?.includes(id));
}

export function largestFontPx(node: RenderNode): number {
  return maxOf(
    runsOf(layoutOf(node)).map(({ fontSizePx }) => fontSizePx),
    0,
  );
}

function nodeInfo(
  node: RenderNode,
  group: NodeInfo | undefined,
  scale: number,
  collided: ReadonlySet<string>,
): NodeInfo {
  const { box } = node;
  const id = projectedNodeId(node, collided);
  const aliases = [...new Set(lastingIds(node))].filter((alias) => alias !== id && !collided.has(alias));
  const layout = layoutOf(node);
  const fontPx = largestFontPx(node);
  return compact<NodeInfo>({
    id,
    type: node.type,
    text: nodeText(node),
    x: roundTo((group?.x ?? 0) + box.x, 0),
    y: roundTo((group?.y ?? 0) + box.y, 0),
    w: roundTo(box.w, 0),
    h: roundTo(box.h, 0),
    rotation: box.rotationDeg,
    inGroup: group && true,
    groupId: group?.inGroup || group?.diagram ? undefined : group?.id,
    diagram: (node.type === "group" && node.diagram) || group?.diagram,
    // Only the outermost node of a layout's group is marked, but none of its members can be edited on the slide.
    locked: node.decoration ?? group?.locked,
    ...nodeColors(node),
    aliases: aliases.length > 0 ? aliases : undefined,
    ...(fontPx > 0 && { fontSizePt: roundTo(renderedPt(fontPx, scale), 0), fontSizePx: roundTo(fontPx, 1) }),
    align: layout?.lines[0]?.align,
    autofit: layout?.autofit,
    fontScale: layout?.fontScale,
  });
}
