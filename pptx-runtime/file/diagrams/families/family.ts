/** The input of layouts, and the colours and sizes that they have in common. */
import { DEFAULT_ACCENT } from "../../../../ooxml/drawing/portable.ts";
import type { SlideParseContext } from "../../model/index.ts";
import { type BoxFill, centredAt, DARK_TEXT, type DiagramBox, type Rect } from "../boxes.ts";
import { type CycleColors, dgmTint } from "../colors.ts";
import type { DiagramNode } from "../data-model.ts";

export interface Diagram {
  readonly roots: readonly [DiagramNode, ...DiagramNode[]];
  /** The width of the frame, in EMU. */
  readonly width: number;
  readonly height: number;
  readonly colors: CycleColors;
  readonly ctx: SlideParseContext;
  readonly layoutXml?: string;
}

/** A layout. Returns the boxes in drawing order, the last on top. */
export type Family = (diagram: Diagram) => DiagramBox[];

/** The text looks of a box with a list of bullets. */
export const LIST_TEXT = { textColor: DARK_TEXT, align: "l", anchor: "t" } as const;

/** The fill of an item: the node's own, or else the next colour of the cycle. */
export function colorOf(node: DiagramNode, index: number, colors: CycleColors): BoxFill {
  return node.fill ?? colors[index % colors.length] ?? colors[0];
}

/** A paler fill. The own fill of a node isn't changed. */
export function tinted(fill: BoxFill, weight: number): BoxFill {
  return typeof fill === "string" ? dgmTint(fill, weight) : fill;
}

/** The look of a box with a node's children: with their own fill, or else with a paler version of the node's. */
export function listLook(node: DiagramNode, fill: BoxFill, weight: number): Pick<DiagramBox, "fill" | "textColor"> {
  const own = node.children[0]?.fill;
  return own ? { fill: own } : { fill: tinted(fill, weight), textColor: DARK_TEXT };
}

export function lineColorOf(fill: BoxFill, fallback = DEFAULT_ACCENT): string {
  return typeof fill === "string" ? fill : fallback;
}

/** The length of each item if `count` items with gaps between them fill `total`. */
export function share(total: number, count: number, gap: number): number {
  return (total - (count - 1) * gap) / count;
}

/** The total length of `count` items with gaps between them. */
export function extent(length: number, count: number, gap: number): number {
  return count * length + (count - 1) * gap;
}

/** A node's box after a person's changes. */
export function changed({ change }: DiagramNode, [x, y, width, height]: Rect): Rect {
  if (!change) return [x, y, width, height];
  const { scaleX, scaleY, shiftX, shiftY } = change;
  return centredAt(x + (0.5 + shiftX) * width, y + (0.5 + shiftY) * height, scaleX * width, scaleY * height);
}

/** The first root, and the items that belong to it: its children, or else the other roots. */
export function headAndItems({ roots }: Diagram): [head: DiagramNode, items: readonly DiagramNode[]] {
  const [head, ...others] = roots;
  return [head, head.children.length > 0 ? head.children : others];
}

/** The boxes that `place` creates for each root and its fill. */
export function eachRoot(
  { roots, colors }: Diagram,
  place: (node: DiagramNode, index: number, fill: BoxFill) => DiagramBox | DiagramBox[],
): DiagramBox[] {
  return roots.flatMap((node, index) => place(node, index, colorOf(node, index, colors)));
}

/** An arrow or operator after each root except the last. */
export function unlessLast({ roots }: Diagram, index: number, box: DiagramBox): DiagramBox[] {
  return index < roots.length - 1 ? [box] : [];
}
