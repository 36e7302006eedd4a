/** Lays out items side by side: peers as cards, a process as steps, events on a timeline. */
import { clamp } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";
import type { BlockOf } from "../blocks/content-block.ts";
import { bar, box, divided, LEEWAY, label, labelSize, type Paragraph, type Sheet, textAtTop } from "./drawing.ts";
import { ground, inset, paddingOf, panel } from "./panels.ts";
import { GAP, type Piece } from "./piece.ts";
import { rowsPiece } from "./rows.ts";
import { largestFit, maxHeightOf, maxWidthOf, type TextLine } from "./type-fit.ts";

type Card = BlockOf<"cards">["items"][number];

interface CardType {
  readonly title: number;
  readonly body: number;
}

const TYPES: readonly [CardType, ...CardType[]] = [
  { title: 34, body: 28 },
  { title: 32, body: 26 },
  { title: 30, body: 25 },
  { title: 28, body: 23 },
  { title: 26, body: 22 },
  { title: 25, body: 21 },
  { title: 24, body: 20 },
  { title: 22, body: 19 },
  { title: 20, body: 18 },
  { title: 19, body: 17 },
  { title: 18, body: 16 },
];
/** A type size that is comfortable to read. */
const USUAL = TYPES[5] as CardType;
const SMALLEST_TYPE = TYPES.at(-1) as CardType;
const BODY_SPACING = 112;
const BODY_BEFORE = 8;
const MAX_ROWS = 4;
/** In px: the minimum width for cards side by side. If there is less, they are placed below each other. */
const MIN_ROW_WIDTH = 480;
const NUMERAL = { size: 56, height: 96 };
const HEAD = 64;
/** In px: the height to which a row of cards stretches to fill its page, with a numeral above the text and without. */
const TALL = 440;
const LOW = 236;
const DOT = 52;
const STEP_PADDING = 22;
const STAIRS = 496;
const RISE = { least: 28, most: 80 };
const LABEL = { leeway: 1.12, least: 136, most: 260, gap: 72, spare: 12, rowGap: 14, inset: 24 };

const lines = ({ title, body }: Card, type: CardType): TextLine[] => [
  { text: title, size: type.title, isBold: true },
  { text: body, size: type.body, spacing: BODY_SPACING, before: BODY_BEFORE },
];

/** The largest text sizes at which every card's text fits, since all cards of a row have the same. */
function typeFor(items: readonly Card[], w: number, h: number, textOf = lines): CardType {
  return largestFit(TYPES, (type) => needOf(items, w, type, textOf) <= h);
}

const needOf = (items: readonly Card[], w: number, type: CardType, textOf = lines) =>
  maxHeightOf(
    items.map((item) => textOf(item, type)),
    w,
  );

function columnsFor({ items, columns }: BlockOf<"cards">, width: number): number {
  if (width < MIN_ROW_WIDTH) return 1;
  if (columns) return Math.min(columns, items.length);
  if (items.length <= 4) return items.length;
  return items.length <= 6 ? 3 : 4;
}

export function cardsPiece(sheet: Sheet, block: BlockOf<"cards">, width: number, isAlone: boolean): Piece {
  const { items } = block;
  const { palette } = sheet;
  if (
    isAlone &&
    !block.columns &&
    items.length <= MAX_ROWS &&
    (palette.cards === "headed" || palette.cards === "ruled")
  ) {
    return rowsPiece(sheet, items, width);
  }
  const columns = columnsFor(block, width);
  const rows = Math.ceil(items.length / columns);
  const padding = paddingOf(sheet);
  const inner = (width - GAP * (columns - 1)) / columns - 2 * padding.x;
  const high = (type: CardType, extra: number) =>
    rows * (needOf(items, inner, type) + 2 * padding.y + extra) + GAP * (rows - 1);
  const hasNumerals = rows === 1 && columns > 1;
  return {
    least: high(SMALLEST_TYPE, 0),
    ideal: high(USUAL, hasNumerals ? NUMERAL.height : 12),
    most: Math.max(high(TYPES[0], hasNumerals ? NUMERAL.height : 48), rows * (hasNumerals ? TALL : LOW)),
    draw(room) {
      const cells = divided(room, columns, items.length, GAP);
      const free = (cells[0]?.h ?? 0) - 2 * padding.y;
      const plain = typeFor(items, inner, free);
      const numbered = typeFor(items, inner, free - NUMERAL.height);
      const showsNumerals = hasNumerals && numbered.body >= USUAL.body;
      const type = showsNumerals ? numbered : plain;
      return cells.flatMap((cell, at) => {
        const item = items[at];
        if (!item) return [];
        const { ops, inner: text } = panel(sheet, cell);
        const numeral: Paragraph = {
          text: String(at + 1).padStart(2, "0"),
          size: NUMERAL.size,
          color: palette.accentText,
          isBold: true,
        };
        // All titles are aligned: with numerals above them, the longest text ends a little above the end of its card.
        const need = needOf(items, inner, type) + 4;
        const above = showsNumerals
          ? Math.max(NUMERAL.height, text.h - (1 + LEEWAY) * need)
          : Math.max(0, (text.h - need) / 2);
        return [
          ...ops,
          ...(showsNumerals ? [box(sheet, { ...text, h: NUMERAL.height - 12 }, [numeral])] : []),
          textAtTop(sheet, { ...text, y: text.y + above, h: text.h - above }, cardText(sheet, item, type)),
        ];
      });
    },
  };
}

function cardText({ palette }: Sheet, item: Card, type: CardType): Paragraph[] {
  const [title, body] = lines(item, type);
  return [title && { ...title, color: palette.strong }, body && { ...body, color: palette.text }].filter(
    (line): line is Paragraph => line !== undefined,
  );
}

/**
 * Lays out the steps of a process. If they are the page's only content, their cards rise like stairs: all are equally
 * high, and each stands higher than the one before.
 */
export function stepsPiece(sheet: Sheet, block: BlockOf<"cards">, width: number, isAlone: boolean): Piece {
  const { items } = block;
  const { palette } = sheet;
  if (width < MIN_ROW_WIDTH || items.length > 5) return timelinePiece(sheet, block, width);
  const titles = items.map(({ title }) => title);
  const gap = palette.steps === "arrows" ? 12 : GAP;
  const inner = (width - gap * (items.length - 1)) / items.length - 2 * STEP_PADDING;
  const top = { arrows: HEAD + 12, line: DOT + 16, numbers: NUMERAL.height + (palette.cards === "ruled" ? 20 : 8) }[
    palette.steps
  ];
  const textOf = palette.steps === "arrows" ? (item: Card, type: CardType) => lines(item, type).slice(1) : lines;
  const high = (type: CardType) => top + needOf(items, inner, type, textOf) + 2 * STEP_PADDING;
  const rises = Math.max(1, items.length - 1);
  return {
    least: high(SMALLEST_TYPE),
    ideal: high(USUAL) + 12,
    most: isAlone ? STAIRS : high(TYPES[0]),
    draw(room) {
      const minRise = isAlone ? clamp((room.h - high(USUAL)) / rises, 0, RISE.least) : 0;
      const free = room.h - minRise * rises;
      const type = typeFor(items, inner, free - top - 2 * STEP_PADDING, textOf);
      // Below arrows, cards are no higher than their text.
      const spare = palette.steps === "arrows" ? LEEWAY * needOf(items, inner, type, textOf) : 0;
      const height = isAlone ? Math.min(free, high(type) + spare) : room.h;
      const rise = clamp((room.h - height) / rises, 0, RISE.most);
      const y = room.y + (room.h - height - rise * rises) / 2;
      const track = { x: room.x, y: room.y + DOT / 2 - 1, w: room.w, h: 2 };
      const onArrows = labelSize(titles, type.title, inner + 2 * STEP_PADDING - HEAD);
      const shown = palette.steps === "arrows" ? { ...type, title: onArrows } : type;
      return [
        ...(palette.steps === "line" && rise === 0 ? [bar(sheet, track, palette.line)] : []),
        ...divided({ ...room, y, h: height }, items.length, items.length, gap).flatMap((cell, at) => {
          const item = items[at];
          const lift = rise * (items.length - 1 - at);
          return item ? step(sheet, { ...cell, y: cell.y + lift }, item, shown, at, top) : [];
        }),
      ];
    },
  };
}

function step(sheet: Sheet, cell: PxRect, item: Card, type: CardType, at: number, top: number): OpRecord[] {
  const { palette } = sheet;
  const below = { ...cell, y: cell.y + top, h: cell.h - top };
  const text = cardText(sheet, item, type);
  const number = String(at + 1);
  if (palette.steps === "arrows") {
    const title = { text: item.title, size: type.title, isBold: true, color: palette.on(palette.accent) };
    return [
      bar(sheet, { ...cell, h: HEAD }, palette.accent, "homePlate"),
      label(sheet, { ...cell, x: cell.x + STEP_PADDING, w: cell.w - HEAD, h: HEAD }, title, STEP_PADDING),
      ...ground(sheet, below, palette.soft),
      textAtTop(
        sheet,
        inset(below, STEP_PADDING, STEP_PADDING),
        text.slice(1).map((line) => ({ ...line, before: 0 })),
      ),
    ];
  }
  if (palette.steps === "line") {
    const mark = { text: number, size: 24, isBold: true, color: palette.on(palette.accent) };
    return [
      box(sheet, { ...cell, w: DOT, h: DOT }, [mark], {
        kind: "ellipse",
        fill: palette.accent,
        align: "center",
        anchor: "ctr",
      }),
      ...ground(sheet, below, palette.soft),
      textAtTop(sheet, inset(below, STEP_PADDING, STEP_PADDING), text),
    ];
  }
  const numeral = { text: number, size: 64, isBold: true, color: palette.accentText };
  const isRuled = palette.cards === "ruled";
  return [
    box(sheet, { ...cell, h: NUMERAL.height }, [numeral], { anchor: "b" }),
    ...(isRuled
      ? [bar(sheet, { ...below, y: below.y - 16, h: 3 }, palette.accent)]
      : ground(sheet, below, palette.soft)),
    textAtTop(sheet, isRuled ? { ...below, w: cell.w - STEP_PADDING } : inset(below, STEP_PADDING, STEP_PADDING), text),
  ];
}

/** Lays out events on a timeline. Their times, or whatever else the titles say, have a column of their own. */
export function timelinePiece(sheet: Sheet, { items }: BlockOf<"cards">, width: number): Piece {
  const { palette } = sheet;
  const titles = items.map(({ title }) => title);
  const widest = maxWidthOf(titles, TYPES[0].title);
  const labelWidth = clamp(LABEL.leeway * widest, LABEL.least, width < MIN_ROW_WIDTH ? width / 3 : LABEL.most);
  const isOnGround = palette.cards !== "ruled" && palette.cards !== "outlined";
  const indent = isOnGround ? LABEL.inset : 0;
  const inner = width - labelWidth - LABEL.gap - 2 * indent;
  const bodyOnly = (item: Card, type: CardType): TextLine[] => [
    { text: item.body, size: type.title - 2, spacing: BODY_SPACING },
  ];
  const high = (type: CardType, extra: number) =>
    items.length * (needOf(items, inner, type, bodyOnly) + extra) + LABEL.rowGap * (items.length - 1);
  return {
    least: high(SMALLEST_TYPE, 12),
    ideal: high(USUAL, 36),
    most: high(TYPES[0], 84),
    draw(room) {
      const cells = divided(room, 1, items.length, LABEL.rowGap);
      const rowHeight = cells[0]?.h ?? 0;
      const type = typeFor(items, inner, rowHeight - 12, bodyOnly);
      const titleSize = labelSize(titles, type.title, labelWidth);
      const axis = room.x + labelWidth + LABEL.gap / 2;
      const track = {
        x: axis - 1,
        y: room.y + rowHeight / 2,
        w: 2,
        h: (rowHeight + LABEL.rowGap) * (items.length - 1),
      };
      return [
        bar(sheet, track, palette.line),
        ...cells.flatMap((cell, at) => {
          const item = items[at];
          if (!item) return [];
          const dot = { x: axis - 9, y: cell.y + cell.h / 2 - 9, w: 18, h: 18 };
          const title = { text: item.title, size: titleSize, isBold: true, color: palette.accentText };
          const place = { ...cell, x: cell.x + labelWidth + LABEL.gap, w: cell.w - labelWidth - LABEL.gap };
          const rule = { ...place, y: cell.y + cell.h + LABEL.rowGap / 2, h: 1 };
          const isLast = at === items.length - 1;
          return [
            ...(isOnGround ? ground(sheet, place, palette.soft) : isLast ? [] : [bar(sheet, rule, palette.line)]),
            label(sheet, { ...cell, w: labelWidth }, title, LABEL.spare),
            bar(sheet, dot, palette.accent, "ellipse"),
            box(
              sheet,
              { ...place, x: place.x + indent, w: inner },
              bodyOnly(item, type).map((line) => ({ ...line, color: palette.text })),
              { anchor: "ctr" },
            ),
          ];
        }),
      ];
    },
  };
}
