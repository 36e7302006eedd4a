/** Gives lists in text boxes the bullets and the spacing of the deck's running text. */
import { isRecord, minOf, sumOf } from "../../../shared/index.ts";
import { bestBy, fromNearest, hex6, layoutOf, PPT_SINGLE } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide, TextLayout } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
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

export interface DeckPoints {
  readonly bulletChar: string;
  /** The colours of the bullets and of the words, if these differ. */
  readonly colors?: { readonly bullet: string; readonly words: string };
  /** The distance between lines, if it is wider than usual. */
  readonly lineSpacingPct?: number;
  /** In ems, as is `air`: the distance from a bullet to its words. */
  readonly indent: number;
  /** The space between two points. */
  readonly air: number;
}

/** The bullets and spacing of the nearest page with a list. */
export function deckPoints(slides: readonly RenderSlide[], slideIndex: number): DeckPoints | undefined {
  return fromNearest(slides, slideIndex, ({ nodes }) =>
    bestBy(
      nodes.flatMap((node) => listIn(layoutOf(node)) ?? []),
      ({ count }) => count,
    ),
  );
}

function listIn(text: TextLayout | undefined): (DeckPoints & { readonly count: number }) | undefined {
  const lines = text?.lines ?? [];
  const starts = lines.flatMap(({ runs, paraStart, top, height }, at) => {
    const bullet = runs.find(({ isBullet }) => isBullet);
    // The first words may be set off from the rest.
    const [word, last] = [runs.find(({ isBullet }) => !isBullet), runs.findLast(({ isBullet }) => !isBullet)];
    const above = lines[at - 1];
    const gap = above ? top - above.top - above.height : 0;
    return paraStart && bullet && word && last ? [{ bullet, word, last, height, gap }] : [];
  });
  const [first] = starts;
  // Only the points of the first level count, since those below have other bullets.
  const points = starts.filter(({ bullet }) => Math.abs(bullet.x - (first?.bullet.x ?? 0)) < 1);
  if (!first || points.length < MIN_POINTS || !PLAIN_BULLET.test(first.bullet.text)) return undefined;
  const { bullet, word, last } = first;
  const indent = Math.max(word.x - bullet.x, bullet.widthPx + MIN_GAP * word.fontSizePx) / word.fontSizePx;
  const airs = points.slice(1).map((point) => point.gap / point.word.fontSizePx);
  const spacing = Math.round((100 * first.height) / (PPT_SINGLE * word.fontSizePx));
  const colors = { bullet: hex6(bullet.color) ?? "", words: hex6(last.color) ?? "" };
  const looks = {
    ...(colors.bullet !== colors.words && { colors }),
    ...(spacing >= MIN_WIDE_LINES && { lineSpacingPct: spacing }),
  };
  return { bulletChar: bullet.text, ...looks, indent, air: Math.max(0, minOf(airs, MAX_AIR)), count: points.length };
}

export function inDeckPoints(op: OpRecord, points: DeckPoints | undefined, page: RenderSlide): OpRecord {
  const box = boxOf(op);
  const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs.filter(isRecord) : [];
  const isPoint = ({ bullet }: Record<string, unknown>) => bullet === "char";
  if (op.op !== "addElement" || op.kind !== "textbox" || !points || !box || !paragraphs.some(isPoint)) return op;
  const pointPx = ptToPx(1, page.scale);
  const sizes = paragraphs.map((one) => Number(runsOf(one)[0]?.fontSize) || USUAL_PT * pointPx);
  const { air, lineSpacingPct = 100, colors } = points;
  const needed = (frameHeight(op, box.w, INSET_PT * pointPx) * lineSpacingPct) / 100 + air * sumOf(sizes);
  const asPoint = (size: number) => {
    const { x: marL } = emuBox(page, { x: points.indent * size, y: 0, w: 0, h: 0 });
    return { bulletChar: points.bulletChar, marL, indent: -marL };
  };
  // Words in another colour may be on a ground on which the bullets can't be seen.
  const isIn = (words: string, one: Record<string, unknown>) =>
    runsOf(one).every(({ color }) => color === undefined || hex6(String(color)) === words);
  const inColor = (color: string, { bulletChar = points.bulletChar }) => ({ type: "char", char: bulletChar, color });
  const isAiry = needed <= box.h && !paragraphs.some((one) => SPACINGS.some((key) => one[key] !== undefined));
  return {
    ...op,
    paragraphs: paragraphs.map((one, at) => ({
      ...(isPoint(one) && !one.level && asPoint(sizes[at] ?? 0)),
      ...(isAiry && { spaceAfterPt: Math.round((air * (sizes[at] ?? 0)) / pointPx) }),
      ...(isAiry && lineSpacingPct > 100 && { lineSpacingPct }),
      ...one,
      ...(isPoint(one) && !one.level && colors && isIn(colors.words, one) && { bullet: inColor(colors.bullet, one) }),
    })),
  };
}
