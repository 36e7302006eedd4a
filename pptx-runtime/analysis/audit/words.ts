/** Finds words that have outgrown their place, and run past the page's edge or onto one of the template's shapes. */
import { contrastRatio } from "../../../ooxml/drawing/portable.ts";
import { maxOf, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { PxRect, RenderSlide, TextLayout } from "../../render/index.ts";
import { type Edge, holdsPoint, intersectionArea, overshoots, unionRect } from "../rectangles.ts";
import { percent } from "../wording.ts";
import { type AuditEntry, decorationLayers, type RunRect, wordRects } from "./entries.ts";
import { type AuditIssue, EDGES, minorIssue, normalIssue, pastEdges } from "./issue.ts";
import { isInOutline, opaqueColor, pageColor } from "./paint.ts";

type Point = readonly [x: number, y: number];
type Shape = ReturnType<typeof templateShapes>[number];

/** The vertical extent of most letters in their box. Full-width characters fill it. */
const LETTERS = { top: 0.1, bottom: 0.8 };
const WIDE = { top: -0.04, bottom: 0.86 };
/** The width by which a letter can be outside of the page and still seems complete. */
const CUT_PX = 4;
const SAMPLE_STEP_PX = 6;
const SAME_EDGE_PX = 2;
/**
 * When a text counts as crossing a shape: the share of it that is on the shape, if it keeps less than `contrast` of its
 * contrast there.
 */
const CROSSING = { least: 0.04, most: 0.9, contrast: 0.6 };

export function wordIssues(slide: RenderSlide, entries: readonly AuditEntry[], page: PxRect): AuditIssue[] {
  const shapes = templateShapes(slide);
  const background = pageColor(slide.background);
  return entries.flatMap((entry) => {
    const words = entry.text ? wordRects(entry, entry.text) : [];
    const near = background ? shapes.filter(({ layer }) => intersectionArea(layer, entry) > 0) : [];
    const crossing = near.length > 0 && background ? acrossTemplate(entry, words, near, background) : [];
    return words.length > 0 ? [...offPage(entry, words, page), ...crossing] : [];
  });
}

type Frame = Pick<AuditEntry, "x" | "y" | "w" | "h" | "node">;

/** The distance by which words are outside of each edge of the page. */
function pastPage(frame: Frame, words: readonly RunRect[], page: PxRect): Record<Edge, number> | undefined {
  const corners = words.flatMap(({ x, y, w, h, isWide }) => {
    const letters = isWide ? WIDE : LETTERS;
    const [top, bottom] = [y + letters.top * h, y + letters.bottom * h];
    return [x, x + w].flatMap((atX): Point[] => [
      [atX, top],
      [atX, bottom],
    ]);
  });
  const bounds = unionRect(corners.map((corner) => pointRect(turned(frame, corner))));
  return bounds && overshoots(bounds, page);
}

/** The width of the text that is cut off by the edges of the page. */
export function cutOffPx(frame: Frame, text: TextLayout, page: PxRect): number {
  const most = maxOf(Object.values(pastPage(frame, wordRects(frame, text), page) ?? {}), 0);
  return most > CUT_PX ? most : 0;
}

/**
 * Finds words outside the page. Their frame tells little: that of a rotated text may be outside and the words not, or
 * the other way round.
 */
function offPage(entry: AuditEntry, words: readonly RunRect[], page: PxRect): AuditIssue[] {
  const amounts = pastPage(entry, words, page);
  // If the words begin at the same place as their frame, the issue about the frame is sufficient.
  const ofFrame = overshoots(entry, page);
  const isReported = (edge: Edge, amount: number) => Math.abs(ofFrame[edge] - amount) <= SAME_EDGE_PX;
  const edges = amounts ? EDGES.filter((edge) => amounts[edge] > CUT_PX && !isReported(edge, amounts[edge])) : [];
  if (!amounts || edges.length === 0) return [];
  const harm = "and is cut off there; shorten the text, or set it smaller";
  return [normalIssue("oob", `Words off the page: ${entry.label} text runs ${pastEdges(edges, amounts)} ${harm}`)];
}

function templateShapes(slide: RenderSlide) {
  return decorationLayers(slide)
    .flatMap((layer) => {
      const { node, shape } = layer;
      const color = shape && !node.background && node.box.rotationDeg === 0 ? opaqueColor(shape.fill) : undefined;
      return shape && color ? [{ layer, shape, color }] : [];
    })
    .reverse();
}

function acrossTemplate(
  entry: AuditEntry,
  words: readonly RunRect[],
  shapes: readonly Shape[],
  background: string,
): AuditIssue[] {
  const hasFaded = words.flatMap((word) => {
    const contrastOn = (color: string) => contrastRatio(word.color, color);
    const least = CROSSING.contrast * contrastOn(background);
    return columnsOf(word).map((column) =>
      column.some((point) => {
        const [x, y] = turned(entry, point);
        const beneath = shapes.find(
          ({ layer, shape }) => holdsPoint(layer, x, y) && isInOutline(shape, x - layer.x, y - layer.y),
        );
        return beneath !== undefined && contrastOn(beneath.color) < least;
      }),
    );
  });
  const share = hasFaded.filter(Boolean).length / hasFaded.length;
  if (share < CROSSING.least || share > CROSSING.most) return [];
  const finding = `${entry.label} text runs onto one of the template's shapes, where ${percent(share)} of it stands out less`;
  return [minorIssue("overlap", `Outline crossing: ${finding}`)];
}

function columnsOf({ x, y, w, h }: PxRect): Point[][] {
  const count = Math.max(1, Math.round(w / SAMPLE_STEP_PX));
  return Array.from({ length: count }, (_, at) => {
    const atX = x + ((at + 0.5) * w) / count;
    return [LETTERS.top, LETTERS.bottom].map((share): Point => [atX, y + share * h]);
  });
}

/** Rotates a point with its frame, around the frame's centre. */
function turned({ x, y, w, h, node }: Frame, [atX, atY]: Point): Point {
  const angle = node.box.rotationDeg * RADIANS_PER_DEGREE;
  const [midX, midY] = [x + w / 2, y + h / 2];
  const [dx, dy] = [atX - midX, atY - midY];
  return [midX + dx * Math.cos(angle) - dy * Math.sin(angle), midY + dx * Math.sin(angle) + dy * Math.cos(angle)];
}

function pointRect([x, y]: Point): PxRect {
  return { x, y, w: 0, h: 0 };
}
