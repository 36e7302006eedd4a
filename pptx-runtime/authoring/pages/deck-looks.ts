/** What agents draw on a new page themselves, with the deck's looks where they left these open or missed them. */
import { isRecord } from "../../../shared/index.ts";
import { centreInside, type HouseStyle } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { cardRow, fittingRow } from "./card-shape.ts";
import { inDeckSizes } from "./deck-sizes.ts";
import { inReadableInk } from "./readable-ink.ts";
import { asCard } from "./sent-cards.ts";
import { boxOf, runsOf, withBullets } from "./sent-texts.ts";

/** Against the size of labels. */
const LARGEST_ON_CARDS = 1.35;

export interface PageLook extends HouseStyle {
  readonly bodyPx: number;
}

/** `drawn` are of `ops`. One of them may be the page's running text; others are labels and cards. */
export function inDeckLooks(
  ops: readonly OpRecord[],
  drawn: readonly OpRecord[],
  runningText: OpRecord | undefined,
  house: PageLook,
  page: RenderSlide,
) {
  const leastPx = runningText && drawn.includes(runningText) ? house.bodyPx : house.detail.fontSizePx;
  // Cards that have the page to themselves hold its running text.
  const mostPx = cardRow(drawn) ? Math.max(leastPx, house.bodyPx) : Math.min(house.bodyPx, LARGEST_ON_CARDS * leastPx);
  const { sized, notices } = inDeckSizes(drawn, { leastPx, mostPx }, page);
  const looks = new Map<OpRecord, OpRecord>();
  for (const op of drawn) {
    const sent = sized.get(op) ?? op;
    const card = liesOnAnother(op, ops) ? sent : asCard(sent, house, page);
    if (card.fill !== op.fill)
      notices.push(`ops[${ops.indexOf(op)}] had neither fill nor line, and got the fill ${card.fill}.`);
    const below = ops.slice(0, ops.indexOf(op)).map((other) => looks.get(other) ?? other);
    const inked = inReadableInk(card, below, house);
    if (colorsOf(card).some((color, run) => color && color !== colorsOf(inked)[run]))
      notices.push(`ops[${ops.indexOf(op)}] had text that couldn't be read on its ground, and got another colour.`);
    looks.set(op, withBullets(inked));
  }
  const row = fittingRow(
    drawn.map((op) => sized.get(op) ?? op),
    page,
  );
  if (row) {
    notices.push("The cards would have stood half empty, and were made lower, in the middle of their place.");
    for (const [op, look] of looks)
      looks.set(op, { ...look, offset: { ...(isRecord(look.offset) && look.offset), ...row } });
  }
  return { looks, notices };
}

function colorsOf({ paragraphs }: OpRecord): unknown[] {
  return (Array.isArray(paragraphs) ? paragraphs : []).flatMap(runsOf).map(({ color }) => color);
}

/** Such as a text that was put on a card or a picture, which would cover that with a ground of its own. */
function liesOnAnother(op: OpRecord, ops: readonly OpRecord[]): boolean {
  const box = boxOf(op);
  return ops.some((other) => {
    const ground = other === op ? undefined : boxOf(other);
    return box !== undefined && ground !== undefined && centreInside(box, ground);
  });
}
