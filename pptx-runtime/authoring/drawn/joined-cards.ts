/**
 * Builds cards that agents add to a row, so that they look like the other cards in it. They also get a number or an
 * icon if all others have one.
 */
import { EMU_PER_PX, groupBy } from "../../../shared/index.ts";
import {
  areaOf,
  bestBy,
  centreInside,
  collectNodeInfos,
  hasText,
  type NodeInfo,
  pxToEmu,
} from "../../analysis/index.ts";
import type { CopiedElement } from "../../file/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { modelOf } from "./card-models.ts";
import { sentCards } from "./card-texts.ts";
import { type BuiltCard, likeDeckCards } from "./like-cards.ts";
import type { PageLook } from "./open-looks.ts";
import { boxesOf, boxOf, paragraphsOf, textOf } from "./sent-texts.ts";

const SAME_PX = 4;
/**
 * The maximum sizes of numbers and icons, relative to the width and height of their card. Larger pictures belong to the
 * content of their card.
 */
const MAX_MARK = { number: 0.6, icon: 0.35 };
/** Matches the number of a card in its row, such as "01", "2." or "第3步". */
const ORDINAL = /^(\D{0,2})(\d{1,2})(\D{0,2})$/;

interface JoinedCard extends BuiltCard {
  /** The ops that copy the number and the icon from the card beside it. */
  readonly copies: readonly OpRecord[];
  readonly hasCopiedIcon: boolean;
}

/**
 * The cards among `ops` that join a row. Those whose text doesn't fit like that of the others are left out. Without
 * `copyElements`, so are those that would need copies.
 */
export function joinedCards(
  ops: readonly OpRecord[],
  house: PageLook,
  page: RenderSlide,
  copyElements: ((ids: readonly string[]) => readonly CopiedElement[]) | undefined,
): Map<OpRecord, JoinedCard> {
  return new Map(
    sentCards(ops, page).headed.flatMap((op) => {
      const row = rowBeside(op, ops, page);
      const model = row && modelOf(row.card, page, row.marks);
      if (!model || (row.marks.length > 0 && !copyElements)) return [];
      const numbered = withOwnNumber(op, row);
      const built = likeDeckCards([numbered], house, page, new Map([[numbered, model]])).get(numbered);
      if (!built?.op.bodyPr) return [];
      const copy = (id: string) => copyElements?.([id]) ?? [];
      // A batch can add cards to several pages.
      const copies = markOps(row, built.op, page, copy, `card-${page.slideId}-${ops.indexOf(op)}`);
      return [[op, { ...built, copies, hasCopiedIcon: row.marks.some((mark) => !hasText(mark)) }] as const];
    }),
  );
}

interface Row {
  /** The card next to the new one that looks like most of the others. */
  readonly card: NodeInfo;
  /** The icons and numbers on this card. All others have them as well. */
  readonly marks: readonly NodeInfo[];
  /** The new card's number, written like those of the others. */
  readonly number?: string | undefined;
}

/** The row that a new card joins. Undefined if the agent has drawn anything but text on the card. */
function rowBeside(op: OpRecord, ops: readonly OpRecord[], page: RenderSlide): Row | undefined {
  const box = boxOf(op);
  const isOwnDrawing = ([other, its]: readonly [OpRecord, PxRect]) => other !== op && box && centreInside(its, box);
  if (!box || boxesOf(ops).some(isOwnDrawing)) return undefined;
  const isNear = (one: number, other: number) => Math.abs(one - other) <= SAME_PX;
  const infos = collectNodeInfos(page).filter(({ locked }) => !locked);
  const groundOf = (info: NodeInfo) =>
    info.type === "group"
      ? bestBy(
          infos.filter(({ groupId, fill }) => fill && groupId === info.id),
          areaOf,
        )
      : info.fill || info.strokeColor
        ? info
        : undefined;
  const row = infos
    .filter((info) => isNear(info.y, box.y) && isNear(info.h, box.h))
    .flatMap((info) => groundOf(info) ?? [])
    .sort((a, b) => a.x - b.x);
  const looks = groupBy(row, ({ fill, strokeColor }) => `${fill} ${strokeColor}`);
  const alike = bestBy(looks.values(), ({ length }) => length) ?? [];
  const card = bestBy(alike, ({ x }) => -Math.abs(x - box.x));
  if (!card || row.length < 2) return undefined;
  const onCards = new Map(row.map((one) => [one, marksOn(one, page)]));
  const isRepeated = (mark: NodeInfo) =>
    row.every((one) =>
      onCards.get(one)?.some((peer) => isNear(peer.y - one.y, mark.y - card.y) && isNear(peer.w, mark.w)),
    );
  const marks = (onCards.get(card) ?? []).filter(isRepeated);
  const numbers = row.map((one) => {
    const own = onCards.get(one)?.find((mark) => hasText(mark))?.text ?? one.text.split("\n")[0] ?? "";
    return ORDINAL.exec(own.trim());
  });
  const first = Number(numbers[0]?.[2]);
  const isCounting = numbers.every((number, at) => number && Number(number[2]) === first + at);
  const place = row.filter(({ x }) => x < box.x).length;
  const [, before = "", digits = "", after = ""] = numbers[0] ?? [];
  const number = isCounting ? before + String(first + place).padStart(digits.length, "0") + after : undefined;
  // Figures that don't count the cards are part of their content. If the new card needed one, the agent would have sent
  // it.
  return { card, marks: number === undefined ? marks.filter((mark) => !hasText(mark)) : marks, number };
}

/** The icons on a card, and the texts that only contain its number. */
function marksOn(card: NodeInfo, page: RenderSlide): NodeInfo[] {
  const infos = collectNodeInfos(page);
  const saysOnlyNumber = (info: NodeInfo) => !hasText(info) || ORDINAL.test(info.text.trim());
  return infos.filter((info) => {
    const most = hasText(info) ? MAX_MARK.number : MAX_MARK.icon;
    const isSmall = info.w <= most * card.w && info.h <= most * card.h;
    const members = infos.filter(({ groupId }) => groupId === info.id);
    const isOn = info.id !== card.id && !info.locked && !info.inGroup && areaOf(info) < areaOf(card);
    return isOn && isSmall && centreInside(info, card) && [info, ...members].every(saysOnlyNumber);
  });
}

/** Adds the number to the card's text if the others have theirs in the text as well, and otherwise removes it. */
function withOwnNumber(op: OpRecord, { marks, number }: Row): OpRecord {
  const paragraphs = paragraphsOf(op);
  if (number === undefined) return op;
  const words = ORDINAL.test(textOf(paragraphs.slice(0, 1)).trim()) ? paragraphs.slice(1) : paragraphs;
  return { ...op, paragraphs: marks.some(hasText) ? words : [{ runs: [{ text: number }] }, ...words] };
}

/** The ops that copy icons and numbers to a new card. */
function markOps(
  { card, marks, number }: Row,
  op: OpRecord,
  page: RenderSlide,
  copy: (id: string) => readonly CopiedElement[],
  name: string,
): OpRecord[] {
  const box = boxOf(op) ?? card;
  const emu = (px: number) => pxToEmu(px, EMU_PER_PX / page.scale);
  return marks.flatMap((mark, at) => {
    const clientRef = `${name}-mark-${at}`;
    const isCentred = Math.abs(mark.x + mark.w / 2 - card.x - card.w / 2) <= SAME_PX;
    const dx = isCentred ? box.x + (box.w - mark.w) / 2 - mark.x : box.x - card.x;
    const text = { op: "setText", target: { el: `@${clientRef}` }, paragraphs: [{ runs: [{ text: number }] }] };
    return [
      { op: "pasteElements", items: copy(mark.id), dx: emu(dx), dy: emu(box.y - card.y), clientRef },
      ...(hasText(mark) ? [text] : []),
    ];
  });
}
