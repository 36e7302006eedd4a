/** Gives lists in text boxes the bullets and the spacing of the deck's running text. */
import { isRecord, minOf, sumOf } from "../../../shared/index.ts";
import { bestBy, fromNearest, hex6, layoutOf, PPT_SINGLE } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import { ptToPx, type RenderSlide, statedSizePx, type TextLayout } from "../../render/index.ts";
import { emuBox } from "../node-ops.ts";
import { frameHeight } from "./fitted-texts.ts";
import { boxOf, runsOf } from "./sent-texts.ts";

/** Matches bullets that look the same in all fonts. Letters and private characters depend on the bullet's font. */
export const PLAIN_BULLET = /^[^\p{L}\p{N}\p{Co}]$/u;
const MIN_POINTS = 3;
/** In ems: the widest space between points that new lists follow. Wider ones were made to fill a page. */
const MAX_AIR = 1;
/** In percent: the lines of a list with less space are set like plain text. */
const MIN_WIDE_LINES = 115;
const MIN_GAP = 0.4;
/** The size, in shares of the text's, below which a disc looks like a usual bullet. */
const SMALL_DISC = 0.6;
const USUAL_PT = 18;
const INSET_PT = 7.2;
export const SPACINGS: readonly string[] = [
  "spaceAfterPt",
  "spaceAfter",
  "spaceBeforePt",
  "spaceBefore",
  "lineSpacingPct",
  "lineHeight",
];

/** The looks of points on the same level. */
interface PointLook {
  readonly bulletChar: string;
  /** The font of the bullets, if it differs from that of the words. In a Chinese font, bullets would be tiny. */
  readonly font?: string;
  /** The colours of the bullets and of the words, if these differ. */
  readonly colors?: { readonly bullet: string; readonly words: string };
  /** In ems: the distance from a bullet to its words. */
  readonly indent: number;
}

export interface DeckPoints extends PointLook {
  /** The distance between lines, if it is wider than usual. */
  readonly lineSpacingPct?: number;
  /** In ems: the space between two points. */
  readonly air: number;
  readonly below?: LowerPointLook;
}

/**
 * The looks of second-level points. `size` is their text size, and `left` their indent, both relative to the text size
 * of the main points.
 */
interface LowerPointLook extends PointLook {
  readonly size: number;
  readonly left: number;
  /** The colours of the words in second-level and in main points. */
  readonly inks: { readonly below: string; readonly above: string };
}

/**
 * The bullets and the spacing on the nearest page with a list. Those of second-level points may be from another page.
 */
export function deckPoints(slides: readonly RenderSlide[], slideIndex: number): DeckPoints | undefined {
  const points = nearestList(slides, slideIndex, listIn);
  const below = points && pointsBelow(slides, slideIndex);
  return points && { ...points, ...(below && { below }) };
}

/** The looks of second-level points on the nearest page that has any. The main points there may have no bullets. */
export function pointsBelow(slides: readonly RenderSlide[], slideIndex: number): LowerPointLook | undefined {
  return nearestList(slides, slideIndex, lowerPointsIn);
}

function nearestList<Look extends { readonly count: number }>(
  slides: readonly RenderSlide[],
  slideIndex: number,
  lookIn: (text: TextLayout | undefined) => Look | undefined,
): Look | undefined {
  return fromNearest(slides, slideIndex, ({ nodes }) =>
    bestBy(
      nodes.flatMap((node) => lookIn(layoutOf(node)) ?? []),
      ({ count }) => count,
    ),
  );
}

/** The first line of each point, with its bullet and the space above it. */
function startsIn(text: TextLayout | undefined) {
  const lines = text?.lines ?? [];
  return lines.flatMap(({ runs, paraStart, level = 0, top, height }, at) => {
    const bullet = runs.find(({ isBullet }) => isBullet);
    // The first words may be set off from the rest.
    const [word, last] = [runs.find(({ isBullet }) => !isBullet), runs.findLast(({ isBullet }) => !isBullet)];
    const above = lines[at - 1];
    const gap = above ? top - above.top - above.height : 0;
    return paraStart && bullet && word && last ? [{ bullet, word, last, level, height, gap }] : [];
  });
}

type Start = ReturnType<typeof startsIn>[number];

/** Undefined for bullets that look different in another font. */
function lookOfPoint({ bullet, word, last }: Start): PointLook | undefined {
  if (!PLAIN_BULLET.test(bullet.text)) return undefined;
  const colors = { bullet: hex6(bullet.color) ?? "", words: hex6(last.color) ?? "" };
  const font = bullet.srcFontFamily;
  const isSmallDisc = bullet.text === "●" && bullet.fontSizePx < SMALL_DISC * word.fontSizePx;
  return {
    bulletChar: isSmallDisc ? "•" : bullet.text,
    ...(font && font !== word.srcFontFamily && { font }),
    ...(colors.bullet !== colors.words && { colors }),
    indent: Math.max(word.x - bullet.x, bullet.widthPx + MIN_GAP * word.fontSizePx) / word.fontSizePx,
  };
}

function listIn(text: TextLayout | undefined): (DeckPoints & { readonly count: number }) | undefined {
  const starts = startsIn(text);
  const [first] = starts;
  // Only the points of the first level count, since those below have other bullets.
  const points = starts.filter(({ bullet }) => Math.abs(bullet.x - (first?.bullet.x ?? 0)) < 1);
  const look = first && lookOfPoint(first);
  if (!look || points.length < MIN_POINTS) return undefined;
  const airs = points.slice(1).map((point) => point.gap / point.word.fontSizePx);
  const spacing = Math.round((100 * first.height) / (PPT_SINGLE * first.word.fontSizePx));
  return {
    ...look,
    ...(spacing >= MIN_WIDE_LINES && { lineSpacingPct: spacing }),
    air: Math.max(0, minOf(airs, MAX_AIR)),
    count: points.length,
  };
}

function lowerPointsIn(text: TextLayout | undefined) {
  const starts = startsIn(text);
  const point = starts.find(({ level }) => level === 1);
  const look = point && lookOfPoint(point);
  const main = text?.lines.find(({ level, runs }) => !level && runs.some((run) => run.text.trim()))?.runs;
  const [start, word] = [main?.[0], main?.findLast((run) => run.text.trim())];
  if (!look || !start || !word) return undefined;
  // The last word may be the superscript number of a note.
  const sizePx = statedSizePx(word);
  const left = Math.abs(point.bullet.x - start.x) / sizePx;
  const inks = { below: hex6(point.last.color) ?? "", above: hex6(word.color) ?? "" };
  return { ...look, left, size: statedSizePx(point.word) / sizePx, inks, count: starts.length };
}

export function inDeckPoints(op: OpRecord, points: DeckPoints | undefined, page: RenderSlide): OpRecord {
  const box = boxOf(op);
  const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs.filter(isRecord) : [];
  const isPoint = ({ bullet }: Record<string, unknown>) => bullet === "char";
  if (op.op !== "addElement" || op.kind !== "textbox" || !points || !box || !paragraphs.some(isPoint)) return op;
  const pointPx = ptToPx(1, page.scale);
  const sizes = paragraphs.map((one) => Number(runsOf(one)[0]?.fontSize) || USUAL_PT * pointPx);
  const { air, lineSpacingPct = 100 } = points;
  const needed = (frameHeight(op, box.w, INSET_PT * pointPx) * lineSpacingPct) / 100 + air * sumOf(sizes);
  const isAiry = needed <= box.h && !paragraphs.some((one) => SPACINGS.some((key) => one[key] !== undefined));
  return {
    ...op,
    paragraphs: paragraphs.map((one, at) => ({
      ...(isAiry && { spaceAfterPt: Math.round((air * (sizes[at] ?? 0)) / pointPx) }),
      ...(isAiry && lineSpacingPct > 100 && { lineSpacingPct }),
      ...(isPoint(one) ? asPoint(one, sizes[at] ?? 0, points, page) : one),
    })),
  };
}

/**
 * Gives a point the bullet and the indent of its level. If the deck has no second-level points, these stay as they are.
 */
function asPoint(one: Record<string, unknown>, size: number, points: DeckPoints, page: RenderSlide) {
  const level = Number(one.level ?? 0);
  const look = level > 0 ? points.below : points;
  if (!look) return one;
  const left = points.below ? (level * points.below.left) / points.below.size : 0;
  const [marL, hang] = [left + look.indent, look.indent].map(
    (ems) => emuBox(page, { x: ems * size, y: 0, w: 0, h: 0 }).x,
  );
  // A bullet that was chosen for the whole list is meant for its main points.
  const isOwn = one.bulletChar !== undefined && (level === 0 || one.bulletChar !== points.bulletChar);
  const char = isOwn ? one.bulletChar : look.bulletChar;
  // If words have another colour, they may be on a background on which the usual bullets can't be seen.
  const isInColor = runsOf(one).every(({ color }) => color === undefined || hex6(String(color)) === look.colors?.words);
  const drawn = {
    ...(look.font && char === look.bulletChar && { font: look.font }),
    ...(look.colors && isInColor && { color: look.colors.bullet }),
  };
  const bullet = Object.keys(drawn).length > 0 ? { type: "char", char, ...drawn } : one.bullet;
  return { marL, indent: -(hang ?? 0), ...one, bulletChar: char, bullet };
}
