/**
 * Lays out a few items that have a page to themselves: each takes the whole width, with its title at the left and the
 * explanation beside it.
 */
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";
import { bar, box, divided, label, labelSize, type Sheet } from "./drawing.ts";
import { ground, paddingOf, panel } from "./panels.ts";
import type { Piece } from "./piece.ts";
import { largestFit, maxHeightOf, maxWidthOf, type TextLine } from "./type-fit.ts";

export interface Row {
  readonly title: string;
  readonly body: string;
}

interface RowType {
  readonly title: number;
  readonly body: number;
}
type RowTypes = readonly [RowType, ...RowType[]];

const TYPES: RowTypes = [
  { title: 32, body: 27 },
  { title: 30, body: 25 },
  { title: 28, body: 23 },
  { title: 26, body: 21 },
  { title: 24, body: 20 },
  { title: 21, body: 18 },
  { title: 18, body: 16 },
];
const GAP = 18;
/** In px: the margins above and below a text, together. */
const TEXT_MARGIN = 20;
const HEIGHT = { least: 60, usual: 108, most: 176 };
/** The titles' share of the width. */
const TITLES_SHARE = 0.42;
/** In ems: a reserve for titles, since bold type runs wider in some fonts. */
const TITLES_LEEWAY = 0.3;
/** In ems: the minimum width for titles. A title of two Chinese characters is a long word in other languages. */
const MIN_TITLES_WIDTH = 4.5;
const BETWEEN = 40;
const TITLES_SPARE = 12;
const RULE = 2;

const bodyLine = ({ body }: Row, size: number): TextLine => ({ text: body, size, spacing: 112 });

export function rowsPiece(sheet: Sheet, rows: readonly Row[], width: number): Piece {
  const inner = width - 2 * paddingOf(sheet).x;
  const titles = rows.map(({ title }) => title);
  const titlesWidth = ({ title: size }: RowType) =>
    Math.min(TITLES_SHARE * inner, Math.max(maxWidthOf(titles, size) + TITLES_LEEWAY * size, MIN_TITLES_WIDTH * size));
  const need = (type: RowType) => {
    const names = titles.map((text) => [{ text, size: type.title, isBold: true }]);
    const bodies = rows.map((row) => [bodyLine(row, type.body)]);
    const width = titlesWidth(type);
    return Math.max(maxHeightOf(names, width), maxHeightOf(bodies, inner - width - BETWEEN));
  };
  const high = (each: number) => rows.length * each + GAP * (rows.length - 1);
  const least = Math.max(HEIGHT.least, need(TYPES.at(-1) ?? TYPES[0]) + 12);
  return {
    least: high(least),
    ideal: high(Math.max(HEIGHT.usual, least)),
    // Long texts can use more of a free page, and are set in larger type there.
    most: high(Math.max(HEIGHT.most, need(TYPES[0]) + TEXT_MARGIN)),
    draw(room) {
      const cells = divided(room, 1, rows.length, GAP);
      const type = largestFit(TYPES, (candidate) => need(candidate) + TEXT_MARGIN <= (cells[0]?.h ?? 0));
      const width = titlesWidth(type);
      const title = labelSize(titles, type.title, width);
      return cells.flatMap((cell, at) => {
        const row = rows[at];
        return row ? rowOps(sheet, cell, row, { type: { ...type, title }, titlesWidth: width }) : [];
      });
    },
  };
}

function rowOps(
  sheet: Sheet,
  cell: PxRect,
  row: Row,
  { type, titlesWidth }: { type: RowType; titlesWidth: number },
): OpRecord[] {
  const { palette } = sheet;
  const padding = paddingOf(sheet).x;
  const isHeaded = palette.cards === "headed";
  const place = { ...cell, x: cell.x + padding, w: titlesWidth };
  const restX = place.x + titlesWidth + (isHeaded ? 2 * padding : BETWEEN);
  const rest = { ...place, x: restX, w: cell.x + cell.w - padding - restX };
  const titleColor = isHeaded ? palette.on(palette.accent) : palette.strong;
  return [
    ...(palette.cards === "ruled" ? [bar(sheet, { ...cell, h: RULE }, palette.accent)] : panel(sheet, cell).ops),
    ...(isHeaded ? ground(sheet, { ...cell, w: titlesWidth + 2 * padding }, palette.accent) : []),
    label(sheet, place, { text: row.title, size: type.title, isBold: true, color: titleColor }, TITLES_SPARE),
    box(sheet, rest, [{ ...bodyLine(row, type.body), color: palette.text }], { anchor: "ctr" }),
  ];
}
