/** Lays out an organisation chart with boxes that are one unit wide, and then scales it to the frame. */
import { maxOf, minOf } from "../../../shared/index.ts";
import type { DiagramNode } from "./data-model.ts";
import type { HierConstraints } from "./hierarchy-constraints.ts";

/** The positions in EMU from the frame's top-left corner. */
export interface HierTreeGeometry {
  readonly boxes: { node: DiagramNode; x: number; y: number; w: number; h: number }[];
  /** The bounds of each horizontal or vertical connector segment. */
  readonly lines: { x: number; y: number; cx: number; cy: number }[];
}

/** A subtree. Its positions are relative to the centre and the top of its root's box. */
interface HierSubLayout {
  /** The horizontal extent of each row. */
  readonly rows: { left: number; right: number }[];
  readonly boxes: { node: DiagramNode; cx: number; row: number }[];
  readonly lines: { x1: number; y1: number; x2: number; y2: number }[];
}

interface Metrics extends HierConstraints {
  /** The distance from the top of one row to the top of the next. */
  readonly pitch: number;
  /** The number of rows that the whole tree would have without hanging branches. */
  readonly stdRows: number;
}

type Branch = "std" | "hangL" | "hangR";

const BRANCH_STYLES: ReadonlyMap<string | undefined, Branch> = new Map([
  ["l", "hangL"],
  ["r", "hangR"],
  ["hang", "hangR"],
  ["std", "std"],
]);

/** Lays out the tree. Undefined without roots. */
export function layoutHierTree(
  roots: readonly DiagramNode[],
  constraints: HierConstraints,
  frameCx: number,
  frameCy: number,
): HierTreeGeometry | undefined {
  const { boxAspect, sp } = constraints;
  const metrics: Metrics = { ...constraints, pitch: boxAspect + sp, stdRows: maxStdRows(roots) };
  const subtrees = roots.map((root) => layoutSubtree(root, 1, metrics));
  const tree = pack(subtrees, metrics).packed;

  const xs = [...tree.rows.flatMap((row) => [row.left, row.right]), ...tree.lines.flatMap(({ x1, x2 }) => [x1, x2])];
  const left = minOf(xs, Infinity);
  const width = maxOf(xs, -Infinity) - left;
  const height = tree.rows.length * metrics.pitch - sp;
  if (!(width > 0 && height > 0)) return undefined;

  const scale = Math.min(frameCx / width, frameCy / height);
  const toX = (x: number) => (frameCx - width * scale) / 2 + (x - left) * scale;
  const toY = (y: number) => (frameCy - height * scale) / 2 + y * scale;
  return {
    boxes: tree.boxes.map(({ node, cx, row }) => ({
      node,
      x: toX(cx - 0.5),
      y: toY(row * metrics.pitch),
      w: scale,
      h: boxAspect * scale,
    })),
    lines: tree.lines.map(({ x1, y1, x2, y2 }) => ({
      x: toX(Math.min(x1, x2)),
      y: toY(Math.min(y1, y2)),
      cx: Math.abs(x2 - x1) * scale,
      cy: Math.abs(y2 - y1) * scale,
    })),
  };
}

/** Tells whether a node is an assistant without children. Others are laid out like any other child. */
function isLeafAsst(node: DiagramNode): boolean {
  return node.asst === true && node.children.length === 0;
}

function kidsOf(node: DiagramNode): DiagramNode[] {
  return node.children.filter((child) => !isLeafAsst(child));
}

function maxStdRows(nodes: readonly DiagramNode[]): number {
  const stdRowsOf = (node: DiagramNode) => (node.children.some(isLeafAsst) ? 2 : 1) + maxStdRows(kidsOf(node));
  return maxOf(nodes.map(stdRowsOf), 0);
}

/**
 * The arrangement of a node's children. By default, the leaves of a deep tree are below one another, so that it isn't
 * too wide.
 */
function branchOf(node: DiagramNode, depth: number, kids: readonly DiagramNode[], stdRows: number): Branch {
  if (kids.length === 0) return "std";
  const hasOnlyLeaves = node.children.every((child) => child.children.length === 0);
  const hangs = stdRows >= 4 && depth >= 2 && kids.length >= 2 && hasOnlyLeaves;
  return BRANCH_STYLES.get(node.hierBranch) ?? (hangs ? "hangR" : "std");
}

function layoutSubtree(node: DiagramNode, depth: number, metrics: Metrics): HierSubLayout {
  const layout: HierSubLayout = { rows: [{ left: -0.5, right: 0.5 }], boxes: [{ node, cx: 0, row: 0 }], lines: [] };
  if (node.children.length === 0) return layout;

  const kids = kidsOf(node);
  const branch = branchOf(node, depth, kids, metrics.stdRows);
  const mirror = branch === "hangL" ? -1 : 1;
  const trunkX = branch === "std" ? 0 : mirror * (metrics.trunkOff - 0.5);
  placeAssistants(layout, node.children.filter(isLeafAsst), trunkX, metrics);

  const subtrees = kids.map((kid) => layoutSubtree(kid, depth + 1, metrics));
  if (kids.length === 0) layout.lines.push(vertical(trunkX, metrics.boxAspect, middleOfRow(1, metrics)));
  else if (branch === "std") placeInRow(layout, subtrees, metrics);
  else hangInColumn(layout, subtrees, trunkX, mirror, metrics);
  return layout;
}

/** Places assistants in the row below their node, to the left of the vertical line. */
function placeAssistants(layout: HierSubLayout, assistants: DiagramNode[], trunkX: number, metrics: Metrics): void {
  assistants.forEach((node, index) => {
    const right = trunkX - metrics.sp / 2 - index * (1 + metrics.sibSp);
    layout.boxes.push({ node, cx: right - 0.5, row: 1 });
    layout.lines.push(horizontal(middleOfRow(1, metrics), right, trunkX));
    widenRow(layout, 1, right - 1, trunkX);
  });
}

/** Places subtrees next to one another, centred under the parent and connected by a horizontal line. */
function placeInRow(layout: HierSubLayout, subtrees: readonly HierSubLayout[], metrics: Metrics): void {
  const row = layout.rows.length;
  const top = row * metrics.pitch;
  const bus = top - metrics.sp / 2;
  const { packed, shifts } = pack(subtrees, metrics);
  const middle = (shifts.at(-1) ?? 0) / 2;
  layout.lines.push(vertical(0, metrics.boxAspect, bus));
  for (const shift of shifts) layout.lines.push(horizontal(bus, 0, shift - middle), vertical(shift - middle, bus, top));
  shiftSub(packed, -middle, row, layout, top);
}

/** Places children one below another, beside the trunk. */
function hangInColumn(
  layout: HierSubLayout,
  subtrees: readonly HierSubLayout[],
  trunkX: number,
  mirror: number,
  metrics: Metrics,
): void {
  const centre = mirror * metrics.hangIndent;
  let row = 0;
  for (const subtree of subtrees) {
    row = layout.rows.length;
    layout.lines.push(horizontal(middleOfRow(row, metrics), trunkX, centre - mirror * 0.5));
    shiftSub(subtree, centre, row, layout, row * metrics.pitch);
  }
  layout.lines.push(vertical(trunkX, metrics.boxAspect, middleOfRow(row, metrics)));
}

/** Places subtrees from left to right, each as close to the previous ones as the rows in common allow. */
function pack(subtrees: readonly HierSubLayout[], { sibSp }: Metrics): { packed: HierSubLayout; shifts: number[] } {
  const packed: HierSubLayout = { rows: [], boxes: [], lines: [] };
  const shifts = subtrees.map((subtree) => {
    const needed = subtree.rows.map(({ left }, row) => (packed.rows[row]?.right ?? -Infinity) + sibSp - left);
    const shift = maxOf(needed, 0);
    shiftSub(subtree, shift, 0, packed, 0);
    return shift;
  });
  return { packed, shifts };
}

/** Adds a subtree to another one, moved by `dx` horizontally and by `dRow` rows with a height of `dy`. */
function shiftSub(sub: HierSubLayout, dx: number, dRow: number, into: HierSubLayout, dy: number): void {
  for (const [row, { left, right }] of sub.rows.entries()) widenRow(into, dRow + row, left + dx, right + dx);
  for (const { node, cx, row } of sub.boxes) into.boxes.push({ node, cx: cx + dx, row: row + dRow });
  for (const { x1, y1, x2, y2 } of sub.lines) into.lines.push({ x1: x1 + dx, y1: y1 + dy, x2: x2 + dx, y2: y2 + dy });
}

function widenRow({ rows }: HierSubLayout, row: number, left: number, right: number): void {
  const covered = rows[row] ?? { left, right };
  rows[row] = { left: Math.min(covered.left, left), right: Math.max(covered.right, right) };
}

function middleOfRow(row: number, { pitch, boxAspect }: Metrics): number {
  return row * pitch + boxAspect / 2;
}

function horizontal(y: number, x1: number, x2: number) {
  return { x1, y1: y, x2, y2: y };
}

function vertical(x: number, y1: number, y2: number) {
  return { x1: x, y1, x2: x, y2 };
}
