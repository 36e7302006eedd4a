/** Finds content that covers words or collides with other content. */
import { sumOf } from "../../../shared/index.ts";
import type { PxRect } from "../../render/index.ts";
import { largestFontPx } from "../reading/node-infos.ts";
import {
  areaOf,
  centreInside,
  deepIntersection,
  intersectionArea,
  intersectionRect,
  liesWithin,
} from "../rectangles.ts";
import { pairsOf } from "../tally.ts";
import { sizeInPx } from "../wording.ts";
import { type AuditEntry, seenBounds } from "./entries.ts";
import { type AuditIssue, minorIssue, normalIssue } from "./issue.ts";
import { coversPoint, isRectangular, opaqueColor } from "./paint.ts";

/** The overlap that counts, in shares of the smaller element. */
const OVERLAP_RATIO = 0.12;
const OVERLAP_MIN_AREA = 400;
const INK_MIN_AREA = 16;
const INK_MIN_DEPTH = 2;
/** The height by which words have to overlap others, relative to the smaller ones. */
const WORDS_MIN_DEPTH = 0.15;
/** The part of a line's height in which most Latin letters are. */
const LETTERS = { from: 0.1, to: 0.8 };
const CARD_TEXT_CONTAINMENT = 0.9;
/** The share of a text's words on a card for which they run across its edge. */
const ACROSS = { least: 0.15, most: 0.9 };
const AXIS_LABEL = { maxHeightEm: 1.5, baselineEm: 0.5, maxInterlockRatio: 0.6 };
/** The minimum size of panels that are compared with each other. */
const PANEL = { minW: 120, minH: 80 };
/**
 * The minimum size of a collision. If it is more than `maxShare` of the smaller element, the elements are stacked
 * intentionally.
 */
const COLLISION = { minDepth: 6, minArea: 400, maxShare: 0.6 };
/**
 * The maximum size of a badge or strip, relative to the element whose edge it is on, and the maximum distance of its
 * middle from that element, relative to its own size.
 */
const ATTACHED = { maxArea: 0.5, reach: 0.25 };

export function overlapIssues(content: readonly AuditEntry[]): AuditIssue[] {
  const issues: AuditIssue[] = [];
  for (const [a, b] of pairsOf(content)) {
    const issue = (a.text || b.text) && !areOfOneDiagram(a, b) && pairIssue(a, b);
    if (issue) issues.push(issue);
  }
  return issues;
}

export function panelBiteIssues(entries: readonly AuditEntry[]): AuditIssue[] {
  const panels = entries.filter(
    (entry) => isSolidPanel(entry) && entry.w >= PANEL.minW && entry.h >= PANEL.minH && !entry.isBackground,
  );
  return [...pairsOf(panels)].flatMap(([a, b]) => {
    const bite = areOfOneDiagram(a, b) ? undefined : collision(a, b);
    return bite
      ? normalIssue("overlap", `Overlap: ${a.label} and ${b.label} panels intersect by ${sizeInPx(bite)}`)
      : [];
  });
}

/** The shapes of a diagram interlock, and can't be moved separately. */
function areOfOneDiagram(a: AuditEntry, b: AuditEntry): boolean {
  return a.diagram !== undefined && a.diagram === b.diagram;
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

/** Compares an element with one that is drawn later. */
function pairIssue(below: AuditEntry, above: AuditEntry): AuditIssue | undefined {
  const common = intersectionRect(below, above);
  const areLabels = common !== undefined && isAxisLabelPair(below, above, common.w);
  const bothTrusted = hasTrustedInk(below) && hasTrustedInk(above);
  const about = (finding: string) => `Overlap: ${below.label} and ${above.label} ${finding}`;

  if (areLabels && below.measuredTextBounds && above.measuredTextBounds) {
    const met = inkIntersection(below.measuredTextBounds, above.measuredTextBounds);
    const what = bothTrusted ? "text ink" : "positioned text bounds";
    return met && normalIssue("overlap", about(`${what} intersect by ${sizeInPx(met)}`));
  }
  // Text on a picture is compared with what the picture shows, and text across its edge is a finding of its own.
  if (common && below.node.type === "picture" && !isSolid(above)) return undefined;
  if (common && substantialOverlap(below, above)) {
    if (areWordsHit(below, above) || isAcross(above, below)) {
      return normalIssue("overlap", about(`intersect by ${sizeInPx(common)}`));
    }
    if (isSolid(below) && isSolid(above)) {
      return collision(below, above) && normalIssue("overlap", about(`intersect by ${sizeInPx(common)}`));
    }
    if (isSolid(below) || areLabels) return undefined;
    return minorIssue(
      "overlap",
      about(`box edges overlap by ${sizeInPx(common)} but the certified text ink does not intersect`),
    );
  }
  const inkMeets = bothTrusted
    ? inkIntersection(below.ink, above.ink) !== undefined
    : inkHitsFrame(below, above) || inkHitsFrame(above, below);
  if (!inkMeets || !areWordsHit(below, above)) return undefined;
  if (bothTrusted) return normalIssue("overlap", about("text ink intersect outside their frames"));
  const [inked, other] = hasTrustedInk(below) ? [below, above] : [above, below];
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

/** Tells whether words are on other words, on a chart or a table, or under something opaque. A picture may have words. */
function areWordsHit(below: AuditEntry, above: AuditEntry): boolean {
  const [under, over] = [wordsIn(below), wordsIn(above)];
  const isHit = (word: PxRect, others: readonly PxRect[]) => others.some((other) => wordsMeet(word, other));
  return (
    under.some((word) => isHit(word, over) || (isSolid(above) && isCovered(word, above))) ||
    (!below.shape && below.node.type !== "picture" && over.some((word) => isCovered(word, below)))
  );
}

/** The boxes of the letters, word by word. For rotated text, this is the area of the whole text. */
function wordsIn(entry: AuditEntry): readonly PxRect[] {
  if (!entry.text || entry.textRuns.length > 0) {
    const { from, to } = LETTERS;
    return entry.textRuns.map(({ isWide, ...word }) =>
      isWide ? word : { ...word, y: word.y + from * word.h, h: (to - from) * word.h },
    );
  }
  return [hasTrustedInk(entry) ? entry.ink : (entry.textBounds ?? seenBounds(entry))];
}

function wordsMeet(a: PxRect, b: PxRect): boolean {
  const met = inkIntersection(a, b);
  return met !== undefined && met.h >= WORDS_MIN_DEPTH * Math.min(a.h, b.h);
}

function isCovered(word: PxRect, cover: AuditEntry): boolean {
  const met = intersectionRect(word, cover);
  return met !== undefined && wordsMeet(word, cover) && coversPoint(cover, met.x + met.w / 2, met.y + met.h / 2);
}

/** Tells whether a text without a fill is partly on a card and partly beside it. Overflowing text is another issue. */
function isAcross(text: AuditEntry, card: AuditEntry): boolean {
  if (isSolid(text) || !isSolid(card)) return false;
  const words = wordsIn(text).filter((word) => liesWithin(word, text, INK_MIN_DEPTH));
  const share = sumOf(words.map((word) => intersectionArea(word, card))) / sumOf(words.map(areaOf));
  return share >= ACROSS.least && share <= ACROSS.most;
}

/** Tells whether an element hides what is below it. */
function isSolid({ shape }: AuditEntry): boolean {
  return !shape || shape.fill.kind === "image" || opaqueColor(shape.fill) !== undefined;
}

/**
 * The area in which two cards collide. Undefined if one is on the other, or on its edge like a badge. Arrows and the like
 * may interlock.
 */
function collision(a: AuditEntry, b: AuditEntry): PxRect | undefined {
  const { minDepth, minArea, maxShare } = COLLISION;
  const common = deepIntersection(a, b, minDepth, minArea);
  const [small, large] = areaOf(a) < areaOf(b) ? [a, b] : [b, a];
  if (!common || areaOf(common) > maxShare * areaOf(small) || liesWithin(small, large, 1)) return undefined;
  const areCards = [a, b].every(({ shape }) => !shape || isRectangular(shape));
  return areCards && !isAttached(small, large) ? common : undefined;
}

function isAttached(small: PxRect, large: PxRect): boolean {
  const [dx, dy] = [ATTACHED.reach * small.w, ATTACHED.reach * small.h];
  const around = { x: large.x - dx, y: large.y - dy, w: large.w + 2 * dx, h: large.h + 2 * dy };
  return areaOf(small) <= ATTACHED.maxArea * areaOf(large) && centreInside(small, around);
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
