/** Lays out large figures, each with its meaning and what it is compared with. */
import type { BlockOf } from "../blocks/content-block.ts";
import { divided, type Paragraph, type Sheet, textAtTop } from "./drawing.ts";
import { paddingOf, panel } from "./panels.ts";
import { GAP, type Piece } from "./piece.ts";
import { largestFit, maxHeightOf, type TextLine, widthOf } from "./type-fit.ts";

type Figure = BlockOf<"kpi">["items"][number];

const FIGURE_SIZES: readonly [number, ...number[]] = [112, 100, 88, 76, 68, 60, 54, 48, 42, 36, 32, 28];
const LABEL_SIZES: readonly [number, ...number[]] = [28, 26, 24, 22, 21, 20, 19, 18, 17, 16];
/** The largest sizes of figures that share their page with other content. */
const MAX_SIZES = { figure: 76, label: 22, spare: 64 };
/** The largest sizes of figures that are the page's only content. */
const MAX_SIZES_ALONE = { figure: 112, label: 28, spare: 168 };
const LINE = 1.42;
/** In shares of the estimated line height, which allows for the tallest font. */
const SET_TIGHTER = 0.88;
const MIN_ROW_WIDTH = 480;

const captionLines = ({ label, note }: Figure, size: number): TextLine[] => [
  { text: label, size, isBold: true, before: 6 },
  ...(note ? [{ text: note, size: size - 2, before: 4 }] : []),
];

/** The number of figures in a row. Four that are the page's only content form two rows. */
function columnsOf(count: number, width: number, isAlone: boolean): number {
  if (width < MIN_ROW_WIDTH) return 1;
  return isAlone && count === 4 ? 2 : count;
}

export function figuresPiece(sheet: Sheet, { items }: BlockOf<"kpi">, width: number, isAlone: boolean): Piece {
  const { palette } = sheet;
  const padding = paddingOf(sheet);
  const most = isAlone ? MAX_SIZES_ALONE : MAX_SIZES;
  const columns = columnsOf(items.length, width, isAlone);
  const rows = items.length / columns;
  const inner = (width - GAP * (columns - 1)) / columns - 2 * padding.x;
  const captionHeight = (size: number) =>
    maxHeightOf(
      items.map((item) => captionLines(item, size)),
      inner,
    );
  const high = (figure: number, size: number, extra: number) =>
    rows * (figure * LINE + captionHeight(size) + 2 * padding.y + extra) + GAP * (rows - 1);
  const widest = largestFit(
    FIGURE_SIZES,
    (size) => size <= most.figure && items.every(({ value }) => widthOf(value, size, true) <= inner),
  );
  return {
    least: high(Math.min(36, widest), 16, 0),
    ideal: high(Math.min(60, widest), 20, 0),
    most: high(widest, most.label, most.spare),
    draw(room) {
      const cells = divided(room, columns, items.length, GAP);
      const free = (cells[0]?.h ?? 0) - 2 * padding.y;
      const size = largestFit(
        LABEL_SIZES,
        (candidate) => candidate <= most.label && captionHeight(candidate) + Math.min(44, widest) * LINE <= free,
      );
      const figure = largestFit(
        FIGURE_SIZES,
        (candidate) => candidate <= widest && candidate * LINE + captionHeight(size) <= free,
      );
      return cells.flatMap((cell, at) => {
        const item = items[at];
        if (!item) return [];
        const { ops, inner: text } = panel(sheet, cell);
        const lines = captionLines(item, size).map(
          (line, index): Paragraph => ({
            ...line,
            color: index === 0 ? palette.strong : palette.quiet,
          }),
        );
        const value = { text: item.value, size: figure, isBold: true, color: palette.accentText };
        // All figures are at the same height, however long the texts below them are.
        const h = Math.min(text.h, SET_TIGHTER * (figure * LINE + captionHeight(size)));
        const above = (text.h - h) / 2;
        return [...ops, textAtTop(sheet, { ...text, y: text.y + above, h: text.h - above }, [value, ...lines])];
      });
    },
  };
}
