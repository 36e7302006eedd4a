/** Gives lists in text boxes the bullets and the spacing of the deck's running text. */
import { isRecord, minOf, sumOf } from "../../../shared/index.ts";
import { bestBy, fromNearest, layoutOf } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide, TextLayout } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { emuBox } from "../node-ops.ts";
import { frameHeight } from "./fitted-texts.ts";
import { boxOf, runsOf } from "./sent-texts.ts";

/** Matches bullets that look the same in all fonts. Letters and private characters depend on the bullet's font. */
const PLAIN_BULLET = /^[^\p{L}\p{N}\p{Co}]$/u;
const MIN_POINTS = 3;
/** In ems: the widest space between points that new lists follow. Wider ones were made to fill a page. */
const MAX_AIR = 1;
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
  const starts = lines.flatMap(({ runs, paraStart, top }, at) => {
    const [bullet, word] = [runs.find(({ isBullet }) => isBullet), runs.find(({ isBullet }) => !isBullet)];
    const above = lines[at - 1];
    return paraStart && bullet && word ? [{ bullet, word, gap: above ? top - above.top - above.height : 0 }] : [];
  });
  const [first] = starts;
  // Only the points of the first level count, since those below have other bullets.
  const points = starts.filter(({ bullet }) => Math.abs(bullet.x - (first?.bullet.x ?? 0)) < 1);
  if (!first || points.length < MIN_POINTS || !PLAIN_BULLET.test(first.bullet.text)) return undefined;
  const { bullet, word } = first;
  const indent = Math.max(word.x - bullet.x, bullet.widthPx + MIN_GAP * word.fontSizePx) / word.fontSizePx;
  const airs = points.slice(1).map((point) => point.gap / point.word.fontSizePx);
  return { bulletChar: bullet.text, indent, air: Math.max(0, minOf(airs, MAX_AIR)), count: points.length };
}

export function inDeckPoints(op: OpRecord, points: DeckPoints | undefined, page: RenderSlide): OpRecord {
  const box = boxOf(op);
  const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs.filter(isRecord) : [];
  const isPoint = ({ bullet }: Record<string, unknown>) => bullet === "char";
  if (op.op !== "addElement" || op.kind !== "textbox" || !points || !box || !paragraphs.some(isPoint)) return op;
  const pointPx = ptToPx(1, page.scale);
  const sizes = paragraphs.map((one) => Number(runsOf(one)[0]?.fontSize) || USUAL_PT * pointPx);
  const needed = frameHeight(op, box.w, INSET_PT * pointPx) + points.air * sumOf(sizes);
  const asPoint = (size: number) => {
    const { x: marL } = emuBox(page, { x: points.indent * size, y: 0, w: 0, h: 0 });
    return { bulletChar: points.bulletChar, marL, indent: -marL };
  };
  const isAiry = needed <= box.h && !paragraphs.some((one) => SPACINGS.some((key) => one[key] !== undefined));
  return {
    ...op,
    paragraphs: paragraphs.map((one, at) => ({
      ...(isPoint(one) && !one.level && asPoint(sizes[at] ?? 0)),
      ...(isAiry && { spaceAfterPt: Math.round((points.air * (sizes[at] ?? 0)) / pointPx) }),
      ...one,
    })),
  };
}
