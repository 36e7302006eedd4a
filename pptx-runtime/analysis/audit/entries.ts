/** Prepares a page for the audit: a flat list of elements with the positions of their boxes and texts on the page. */
import { compact, getOrCreate, shortened } from "../../../shared/index.ts";
import type { PxRect, RenderNode, RenderSlide, ShapeRenderNode, TextLayout } from "../../render/index.ts";
import { isWideChar, lineText } from "../../render/portable.ts";
import {
  isShapeNode,
  measuredTextBounds,
  type TextFrameBounds,
  textFrameBounds,
  type VisualBounds,
  visibleRuns,
  visualBounds,
} from "../../text-fit/portable.ts";
import { collidingToolIds, projectedNodeId } from "../reading/node-ids.ts";
import { layoutOf } from "../reading/node-text.ts";
import { areaOf, pageRect, turnedBounds } from "../rectangles.ts";

const PREVIEW_MAX = 18;
const BACKGROUND_AREA_RATIO = 0.7;
const MEDIA_TYPES: ReadonlySet<RenderNode["type"]> = new Set(["picture", "table", "chart", "placeholder-chip"]);
/** The distance from the top of a run's box to its baseline, in ems. */
const RUN_ASCENT_EM = 0.8;

/** A node with its box on the page. */
export interface Layer extends PxRect {
  readonly node: RenderNode;
  /** The node, if it is a shape or a text box. */
  readonly shape?: ShapeRenderNode;
}

export interface RunRect extends PxRect {
  readonly color: string;
  /** The colour behind the run, which covers everything below it. */
  readonly highlight?: string | undefined;
  /** Whether the run has full-width characters, which fill their boxes. */
  readonly isWide?: boolean;
  /**
   * Whether the run is a label on a bar, slice or area of a chart. Only the rendered page shows the colour behind it.
   */
  readonly isOnMark?: boolean;
  readonly paragraph: number;
  /** Identifies the run of the paragraph that contains the word, regardless of the line breaks. */
  readonly source: string;
}

export interface AuditEntry extends Layer, VisualBounds {
  readonly id: string;
  /** The element's name in findings. */
  readonly label: string;
  /** The ids of the groups around it, outermost first. */
  readonly groupPath: readonly string[];
  /** The id of the SmartArt diagram that the element is part of. */
  readonly diagram?: string | undefined;
  /** The position in the drawing order. Elements with a larger index are drawn later. */
  readonly nodeIndex: number;
  /** Undefined if the text is blank. */
  readonly text?: TextLayout;
  readonly textBounds?: TextFrameBounds;
  readonly measuredTextBounds?: PxRect;
  /** The boxes of the words. Empty if the text is rotated. */
  readonly textRuns: readonly RunRect[];
  /** Whether the element is too large to be content or a card. */
  readonly isBackground: boolean;
}

type Origin = Pick<PxRect, "x" | "y">;

const PAGE_ORIGIN: Origin = { x: 0, y: 0 };

/** The result of `collectEntries` is cached, since a rendered slide never changes. */
const entriesByNodes = new WeakMap<readonly RenderNode[], readonly AuditEntry[]>();

/** The entries in the order in which they are drawn, without the shapes of layout and master. */
export function collectEntries(slide: RenderSlide): readonly AuditEntry[] {
  return getOrCreate(entriesByNodes, slide.nodes, () => entriesOf(slide));
}

function entriesOf(slide: RenderSlide): AuditEntry[] {
  const collided = collidingToolIds(slide.nodes);
  const backgroundArea = BACKGROUND_AREA_RATIO * areaOf(pageRect(slide));
  const entries: AuditEntry[] = [];
  const walk = (nodes: readonly RenderNode[], origin: Origin, groupPath: readonly string[], diagram?: string) => {
    for (const node of nodes) {
      if (node.decoration) continue;
      const id = projectedNodeId(node, collided);
      const layer = layerOf(node, origin);
      entries.push({
        ...layer,
        ...inkOf(layer, origin),
        id,
        // A diagram is only edited as a whole, and its parts get new ids whenever the slide is read.
        label: diagram ? labelOf(node, diagram, []) : labelOf(node, id, groupPath),
        groupPath,
        diagram,
        nodeIndex: entries.length,
        isBackground: node.type !== "table" && areaOf(layer) >= backgroundArea,
      });
      if (node.type === "group") {
        walk(node.children, layer, [...groupPath, id], diagram ?? (node.diagram ? id : undefined));
      }
    }
  };
  walk(slide.nodes, PAGE_ORIGIN, []);
  return entries;
}

/** The bounds of the rotated element. */
export function seenBounds({ node, shape, x, y, ...box }: Layer): PxRect {
  const { w, h, rotationDeg } = (shape ?? node).box;
  return turnedBounds({ x: x + (box.w - w) / 2, y: y + (box.h - h) / 2, w, h }, rotationDeg);
}

/** The shapes of layout and master, which are painted beneath the entries. */
export function decorationLayers({ nodes }: RenderSlide): Layer[] {
  const layersOf = (node: RenderNode, origin: Origin): Layer[] => {
    const layer = layerOf(node, origin);
    return node.type === "group" ? node.children.flatMap((child) => layersOf(child, layer)) : [layer];
  };
  return nodes.filter(({ decoration }) => decoration).flatMap((node) => layersOf(node, PAGE_ORIGIN));
}

/** Tells whether an element is content, which a reader would miss if it was covered. */
export function isContent({ text, node, isBackground }: AuditEntry): boolean {
  return !isBackground && (text !== undefined || MEDIA_TYPES.has(node.type));
}

function layerOf(node: RenderNode, origin: Origin): Layer {
  const { x, y, w, h } = node.box;
  return { ...moved({ x, y, w, h }, origin), node, ...(isShapeNode(node) && { shape: node }) };
}

function moved<Rect extends PxRect>(rect: Rect, origin: Origin): Rect {
  return { ...rect, x: origin.x + rect.x, y: origin.y + rect.y };
}

function inkOf(layer: Layer, origin: Origin) {
  const { node } = layer;
  const layout = layoutOf(node);
  const text = layout && visibleRuns(layout.lines).length > 0 ? layout : undefined;
  const visual = visualBounds(node);
  const [frame, measured] = [textFrameBounds(node), measuredTextBounds(node, visual)];
  return compact({
    ...visual,
    ink: moved(visual.ink, origin),
    text,
    textBounds: frame && moved(frame, origin),
    measuredTextBounds: measured && moved(measured, origin),
    textRuns: text && node.box.rotationDeg === 0 ? wordRects(layer, text) : [],
  });
}

/** The boxes of a text's words before its frame is rotated. Empty if the words are rotated within the frame. */
export function wordRects({ x, y }: PxRect, { lines, insets, vert, turned }: TextLayout): RunRect[] {
  if (vert || turned) return [];
  let paragraph = 0;
  return lines.flatMap((line) => {
    if (line.paraStart) paragraph++;
    return visibleRuns([line])
      .filter((run) => !run.rotate90 && !run.rotate270 && !run.isBullet)
      .map((run) => ({
        x: x + insets.l + run.x,
        y: y + insets.t + run.baselineY - RUN_ASCENT_EM * run.fontSizePx,
        w: Math.max(1, run.widthPx),
        h: run.fontSizePx,
        color: run.color,
        highlight: run.highlight,
        isWide: isWideChar(run.text.codePointAt(0) ?? 0),
        paragraph,
        source: `${paragraph}:${run.srcRunIdx}`,
      }));
  });
}

function labelOf(node: RenderNode, id: string, groupPath: readonly string[]): string {
  const words = layoutOf(node)?.lines.map(lineText).join(" ").trim();
  const name = words ? `${id}"${shortened(words, PREVIEW_MAX)}"` : `${id}(${node.type})`;
  return groupPath.length > 0 ? `${name} [in group ${groupPath.join(" > ")}]` : name;
}
