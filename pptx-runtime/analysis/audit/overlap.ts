/** Finds overlapping content, and panels that partly overlap. */
import type { PxRect } from "../../render/index.ts";
import { largestFontPx } from "../reading/node-infos.ts";
import {
  areaOf,
  deepIntersection,
  intersectionArea,
  intersectionRect,
  liesWithin,
  rectGap,
  unionRect,
} from "../rectangles.ts";
import { pairsOf } from "../tally.ts";
import { sizeInPx } from "../wording.ts";
import { type AuditEntry, seenBounds } from "./entries.ts";
import { type AuditIssue, minorIssue, normalIssue } from "./issue.ts";

/** The overlap that counts, in shares of the smaller element. */
const OVERLAP_RATIO = 0.12;
const OVERLAP_MIN_AREA = 400;
const INK_MIN_AREA = 16;
const INK_MIN_DEPTH = 2;
/** The possible error of words whose place is only known from the layout of their lines. */
const LINES_EPSILON_PX = 4;
const CARD_TEXT_CONTAINMENT = 0.9;
const AXIS_LABEL = { maxHeightEm: 1.5, baselineEm: 0.5, maxInterlockRatio: 0.6 };
/**
 * The minimum size of an overlap between two panels. If it is more than `maxShare` of the smaller one, the panels are
 * stacked intentionally.
 */
const CARD_BITE = { minW: 120, minH: 80, minDepth: 6, minArea: 400, maxShare: 0.6 };

export function overlapIssues(content: readonly AuditEntry[]): AuditIssue[] {
  const issues: AuditIssue[] = [];
  for (const [a, b] of pairsOf(content)) {
    const issue = (a.text || b.text) && pairIssue(a, b);
    if (issue) issues.push(issue);
  }
  return issues;
}

export function panelBiteIssues(entries: readonly AuditEntry[]): AuditIssue[] {
  const { minW, minH, minDepth, minArea, maxShare } = CARD_BITE;
  const panels = entries.filter(
    (entry) => isSolidPanel(entry) && entry.w >= minW && entry.h >= minH && !entry.isBackground,
  );
  const issues: AuditIssue[] = [];
  for (const [a, b] of pairsOf(panels)) {
    const bite = deepIntersection(a, b, minDepth, minArea);
    if (!bite || areaOf(bite) > maxShare * Math.min(areaOf(a), areaOf(b))) continue;
    if (liesWithin(a, b, 1) || liesWithin(b, a, 1)) continue;
    issues.push(normalIssue("overlap", `Overlap: ${a.label} and ${b.label} panels intersect by ${sizeInPx(bite)}`));
  }
  return issues;
}

export function isSolidPanel({ shape, text }: AuditEntry): boolean {
  return shape?.type === "shape" && shape.fill.kind === "solid" && !text;
}

export function substantialOverlap(a: PxRect, b: PxRect): boolean {
  return intersectionArea(a, b) >= Math.max(OVERLAP_MIN_AREA, OVERLAP_RATIO * Math.min(areaOf(a), areaOf(b)));
}

/** Tells whether one of the elements is a text that was put on the other, a picture, intentionally. */
export function isTextOnCard(a: AuditEntry, b: AuditEntry): boolean {
  const [picture, other] = a.node.type === "picture" ? [a, b] : [b, a];
  if (picture.node.type !== "picture" || !other.text || picture.nodeIndex > other.nodeIndex) return false;
  const common = intersectionArea(a, b);
  return common > 0 && common >= CARD_TEXT_CONTAINMENT * areaOf(other);
}

function pairIssue(a: AuditEntry, b: AuditEntry): AuditIssue | undefined {
  const common = intersectionRect(a, b);
  const areLabels = common !== undefined && isAxisLabelPair(a, b, common.w);
  const bothTrusted = hasTrustedInk(a) && hasTrustedInk(b);
  const about = (finding: string) => `Overlap: ${a.label} and ${b.label} ${finding}`;

  if (areLabels && a.measuredTextBounds && b.measuredTextBounds) {
    const met = inkIntersection(a.measuredTextBounds, b.measuredTextBounds);
    const what = bothTrusted ? "text ink" : "positioned text bounds";
    return met && normalIssue("overlap", about(`${what} intersect by ${sizeInPx(met)}`));
  }
  if (isTextOnCard(a, b)) return undefined;
  const inkMeets = bothTrusted ? inkIntersection(a.ink, b.ink) !== undefined : inkHitsFrame(a, b) || inkHitsFrame(b, a);
  if (common && substantialOverlap(a, b)) {
    if (areLabels && !inkMeets) return undefined;
    return canDowngradeCleanInkPair(a, b)
      ? minorIssue(
          "overlap",
          about(`box edges overlap by ${sizeInPx(common)} but the certified text ink does not intersect`),
        )
      : normalIssue("overlap", about(`intersect by ${sizeInPx(common)}`));
  }
  if (!inkMeets) return undefined;
  if (bothTrusted) return normalIssue("overlap", about("text ink intersect outside their frames"));
  const [inked, other] = hasTrustedInk(a) ? [a, b] : [b, a];
  return normalIssue(
    "overlap",
    `Overlap: ${inked.label}'s out-of-frame text ink intersects ${other.label}'s visual bounds`,
  );
}

/** Two one-line labels side by side, whose frames are usually wider than their words. */
function isAxisLabelPair(a: AuditEntry, b: AuditEntry, commonWidth: number): boolean {
  if (a.text?.lines.length !== 1 || b.text?.lines.length !== 1) return false;
  const { maxHeightEm, baselineEm, maxInterlockRatio } = AXIS_LABEL;
  const [sizeA, sizeB] = [largestFontPx(a.node), largestFontPx(b.node)];
  const areLow = a.h <= maxHeightEm * sizeA && b.h <= maxHeightEm * sizeB;
  const areLevel = Math.abs(a.y + a.h / 2 - (b.y + b.h / 2)) <= baselineEm * Math.max(sizeA, sizeB);
  return areLow && areLevel && commonWidth < maxInterlockRatio * Math.min(a.w, b.w);
}

/**
 * Tells whether only the empty part of a text's frame overlaps the other element. What both elements paint must be
 * further apart than the possible error of its measurement.
 */
function canDowngradeCleanInkPair(a: AuditEntry, b: AuditEntry): boolean {
  if (!isOpenText(a) && !isOpenText(b)) return false;
  const [one, other] = [paintedArea(a), paintedArea(b)];
  const gap = rectGap(one, other);
  return gap > 0 && gap >= one.epsilonPx + other.epsilonPx;
}

/** Tells whether an element consists of words whose place is known, without a fill or an outline around them. */
function isOpenText(entry: AuditEntry): boolean {
  const { shape, textBounds } = entry;
  const isBare = shape?.fill.kind === "none" && !shape.stroke && !shape.fillOverlay;
  return hasTrustedInk(entry) || (isBare && textBounds !== undefined);
}

function paintedArea(entry: AuditEntry): PxRect & { readonly epsilonPx: number } {
  const { ink, inkKind, inkEpsilonPx, textBounds } = entry;
  if (inkKind !== "fallback-box") return { ...ink, epsilonPx: inkEpsilonPx };
  if (isOpenText(entry) && textBounds)
    return { ...textBounds, epsilonPx: Math.max(LINES_EPSILON_PX, textBounds.epsilonPx) };
  const painted = [seenBounds(entry), ...(textBounds ? [textBounds] : [])];
  return { ...(unionRect(painted) ?? ink), epsilonPx: 0 };
}

function inkHitsFrame(owner: AuditEntry, other: AuditEntry): boolean {
  return hasTrustedInk(owner) && inkIntersection(owner.ink, other) !== undefined;
}

function inkIntersection(a: PxRect, b: PxRect): PxRect | undefined {
  return deepIntersection(a, b, INK_MIN_DEPTH, INK_MIN_AREA);
}

function hasTrustedInk({ inkKind }: AuditEntry): boolean {
  return inkKind === "trusted-ink";
}
