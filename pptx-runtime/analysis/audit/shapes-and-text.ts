/** Finds text under a shape or across its outline, and shapes that are partly outside of their panel. */
import type { PxRect } from "../../render/index.ts";
import { lineText } from "../../render/portable.ts";
import { areaOf, deepIntersection, intersectionArea, overshoots, unionRect } from "../rectangles.ts";
import { bestBy } from "../tally.ts";
import { percent } from "../wording.ts";
import { isCardShape } from "./cards.ts";
import type { AuditEntry } from "./entries.ts";
import { type AuditIssue, EDGES, minorIssue, normalIssue, pastEdges } from "./issue.ts";
import { coversPoint, isRectangular, opaqueColor } from "./paint.ts";

export const SAMPLE_STEP_PX = 4;
/** The heights within the box of a run at which the letters are sampled. */
const SAMPLE_ROWS = [0.35, 0.75];
const MIN_DEPTH_PX = 6;
const MIN_AREA_PX2 = 24;
/** If at least this share of a shape is within a text, the shape is a decoration of the text. */
const CONTAINED_RATIO = 0.9;
const COVERED_MIN_SHARE = 0.15;
const CROSSING_MIN_SHARE = 0.15;
const CROSSING_MAX_SHARE = 0.85;
const SPILL_TOLERANCE_PX = 4;
const SYMBOL_ONLY = /^[\s\p{P}\p{S}]{1,2}$/u;
const CONTAINER_SHARE = 0.6;
const CONTAINER_MIN_AREA_RATIO = 1.2;
const ESCAPE_TOLERANCE_PX = 10;
/** The maximum share of a shape outside of its panel. With more, it was placed there intentionally. */
const ESCAPE_MAX_SHARE = 0.35;

type Point = readonly [x: number, y: number];

export function coveredTextIssues(entries: readonly AuditEntry[]): AuditIssue[] {
  const shapes = entries.filter(isPlainShape);
  const filledCards = shapes.filter(isFilled);
  return entries.flatMap((entry) => {
    const bounds = unionRect(entry.textRuns);
    const met = bounds ? shapes.filter((shape) => meetsText(shape, bounds)) : [];
    if (!bounds || met.length === 0) return [];
    const samples = entry.textRuns.flatMap(samplePoints);
    const mayCross = canCrossOutline(entry, bounds);
    return met.flatMap((shape) => {
      if (shape.nodeIndex > entry.nodeIndex) return coveredBy(shape, entry, samples);
      return mayCross ? crossing(shape, entry, samples, filledCards) : [];
    });
  });
}

export function shapeEscapeIssues(entries: readonly AuditEntry[]): AuditIssue[] {
  const shapes = entries.filter(isPlainShape);
  const panels = shapes.filter((entry) => isFilled(entry) && entry.shape && isRectangular(entry.shape));
  return shapes.flatMap((shape) => {
    const container = bestBy(
      panels.filter((panel) => holds(panel, shape)),
      (panel) => -areaOf(panel),
    );
    if (!container) return [];
    const amounts = overshoots(shape, container);
    const edges = EDGES.filter((edge) => {
      const extent = edge === "left" || edge === "right" ? shape.w : shape.h;
      return amounts[edge] > ESCAPE_TOLERANCE_PX && amounts[edge] <= ESCAPE_MAX_SHARE * extent;
    });
    if (edges.length === 0) return [];
    return minorIssue(
      "overflow",
      `Shape escape: ${shape.label} extends ${pastEdges(edges, amounts)} of its container ${container.label}`,
    );
  });
}

function isPlainShape(entry: AuditEntry): boolean {
  return isCardShape(entry) && !entry.text;
}

function isFilled({ shape }: AuditEntry): boolean {
  return shape !== undefined && opaqueColor(shape.fill) !== undefined;
}

function holds(panel: AuditEntry, shape: AuditEntry): boolean {
  const area = areaOf(shape);
  const isLarger = areaOf(panel) > CONTAINER_MIN_AREA_RATIO * area;
  return panel.nodeIndex < shape.nodeIndex && isLarger && intersectionArea(panel, shape) >= CONTAINER_SHARE * area;
}

function meetsText(shape: PxRect, textBounds: PxRect): boolean {
  const common = deepIntersection(textBounds, shape, MIN_DEPTH_PX, MIN_AREA_PX2);
  return common !== undefined && areaOf(common) < CONTAINED_RATIO * areaOf(shape);
}

function samplePoints({ x, y, w, h }: PxRect): Point[] {
  const points: Point[] = [];
  for (let at = x + 1; at < x + w; at += SAMPLE_STEP_PX) {
    for (const row of SAMPLE_ROWS) points.push([at, y + row * h]);
  }
  return points;
}

function shareCovered(shape: AuditEntry, samples: readonly Point[]): number {
  return samples.filter(([x, y]) => coversPoint(shape, x, y)).length / Math.max(1, samples.length);
}

function coveredBy(shape: AuditEntry, text: AuditEntry, samples: readonly Point[]): AuditIssue[] {
  const share = isFilled(shape) ? shareCovered(shape, samples) : 0;
  if (share < COVERED_MIN_SHARE) return [];
  return [
    normalIssue(
      "overlap",
      `Covered: ${text.label} text is under filled ${shape.label} (${percent(share)} of its glyph samples)`,
    ),
  ];
}

/**
 * Whether a text can cross an outline. Overflowing text is a separate issue, and single symbols are often placed on an
 * outline intentionally.
 */
function canCrossOutline(entry: AuditEntry, bounds: PxRect): boolean {
  const { left, right } = overshoots(bounds, entry);
  const words = entry.text?.lines.map(lineText).join("").trim() ?? "";
  return Math.max(left, right) <= SPILL_TOLERANCE_PX && !SYMBOL_ONLY.test(words);
}

function crossing(
  shape: AuditEntry,
  text: AuditEntry,
  samples: readonly Point[],
  filledCards: readonly AuditEntry[],
): AuditIssue[] {
  const occluders = filledCards.filter(({ nodeIndex }) => nodeIndex > shape.nodeIndex && nodeIndex < text.nodeIndex);
  const visible = samples.filter(([x, y]) => !occluders.some((occluder) => coversPoint(occluder, x, y)));
  const share = shareCovered(shape, visible);
  if (visible.length < samples.length / 2 || share < CROSSING_MIN_SHARE || share > CROSSING_MAX_SHARE) return [];
  const finding = `${text.label} text crosses the outline of ${shape.label} (${percent(share)} of its glyph samples inside)`;
  return [minorIssue("overlap", `Outline crossing: ${finding}`)];
}
