/** Draws new shapes on the page before the main process has added them. */
import { presetOutline } from "../../../../ooxml/drawing/portable.ts";
import type { EditParagraph } from "../../../../pptx-runtime/contract/index.ts";
import {
  type PxRect,
  ptToPx,
  type RenderSlide,
  type ShapeRenderNode,
} from "../../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../../shared/index.ts";
import { boundsOfPoints, centerOf, type Point } from "../../editor/index.ts";
import { newShapeColor } from "../../format/index.ts";
import { lineBetween, snappedTo45Degrees } from "../rules/connectors.ts";

export interface InsertRect extends PxRect {
  readonly flipH?: boolean;
  readonly flipV?: boolean;
}

const LINE_PRESETS = new Map([
  ["line", "line"],
  ["lineArrow", "straightConnector1"],
  ["lineArrowDouble", "straightConnector1"],
  ["lineBent", "bentConnector3"],
  ["lineCurved", "curvedConnector3"],
]);

/** The format of text that is typed into a new shape: centred, and readable on its fill. */
const LABEL: EditParagraph = { align: "center", runs: [{ text: "", color: "#FFFFFF" }] };
const LINE_STROKE = { color: "#000000", widthPt: 1 };

/** Matches braces and brackets, which consist of lines alone. */
const OUTLINED_RE = /brace|bracket/i;

export function isLineKind(kind: string): boolean {
  return LINE_PRESETS.has(kind);
}

export function defaultSize(kind: string): { w: number; h: number } {
  if (kind === "textbox") return { w: 360, h: 60 };
  return { w: 240, h: /^line(Arrow(Double)?)?$/.test(kind) ? 0 : 160 };
}

export function defaultLook(kind: string) {
  if (kind === "textbox") return { text: "" };
  if (OUTLINED_RE.test(kind)) return { stroke: LINE_STROKE, paragraphs: [{ ...LABEL, runs: [{ text: "" }] }] };
  return isLineKind(kind) ? { stroke: LINE_STROKE } : { fillColor: newShapeColor(), paragraphs: [LABEL] };
}

export function drawnInsertRect(kind: string, start: Point, end: Point, shift: boolean): InsertRect {
  if (isLineKind(kind)) {
    const to = shift ? snappedTo45Degrees(start, end) : end;
    return { ...boundsOfPoints([start, to]), flipH: to.x < start.x, flipV: to.y < start.y };
  }
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const side = Math.max(Math.abs(dx), Math.abs(dy));
  const corner = { x: start.x + (dx < 0 ? -side : side), y: start.y + (dy < 0 ? -side : side) };
  return boundsOfPoints([start, shift ? corner : end]);
}

export function endsOfRect({ x, y, w, h, flipH, flipV }: InsertRect): [start: Point, end: Point] {
  return [
    { x: flipH ? x + w : x, y: flipV ? y + h : y },
    { x: flipH ? x : x + w, y: flipV ? y : y + h },
  ];
}

export function withProjectedNode(slide: RenderSlide, sourceId: string, kind: string, rect: InsertRect): RenderSlide {
  return { ...slide, nodes: [...slide.nodes, projectedNode(sourceId, kind, rect, slide.scale)] };
}

function projectedNode(sourceId: string, kind: string, rect: InsertRect, scale: number): ShapeRenderNode {
  const { x: centerX, y: centerY } = centerOf(rect);
  const box = { ...rect, rotationDeg: 0, flipH: false, flipV: false, centerX, centerY };
  const bare = { id: `render:${sourceId}`, sourceId, box, type: "shape", fill: { kind: "none" } } as const;
  if (kind === "textbox") return { ...bare, type: "text", txBox: true };
  const preset = LINE_PRESETS.get(kind);
  const widthPx = ptToPx(LINE_STROKE.widthPt, scale);
  if (!preset) {
    const look: Partial<ShapeRenderNode> = OUTLINED_RE.test(kind)
      ? { stroke: { ...LINE_STROKE, widthPx } }
      : { fill: { kind: "solid", color: newShapeColor() } };
    return { ...bare, presetGeometry: kind, ...look, ...presetOutline(kind, rect) };
  }
  const arrow = { type: "triangle", widthPx: 4, lengthPx: 4 } as const;
  const heads = {
    tailEnd: kind.startsWith("lineArrow") ? arrow : undefined,
    headEnd: kind.endsWith("Double") ? arrow : undefined,
  };
  const line = compact({ points: [], ...heads });
  return lineBetween(
    { ...bare, presetGeometry: preset, stroke: { ...LINE_STROKE, widthPx }, line },
    ...endsOfRect(rect),
  );
}
