/** Large figures, each with what it means and what it is held against. */
import { maxOf } from "../../../shared/index.ts";
import type { BlockOf } from "../blocks/content-block.ts";
import { box, divided, type Paragraph, type Sheet } from "./drawing.ts";
import { paddingOf, panel } from "./panels.ts";
import { GAP, type Piece } from "./piece.ts";
import { rowsPiece } from "./rows.ts";
import { heightOf, largestFit, type TextLine, widthOf } from "./type-fit.ts";

type Figure = BlockOf<"kpi">["items"][number];

const FIGURE_SIZES: readonly [number, ...number[]] = [76, 68, 60, 54, 48, 42, 36, 32, 28];
const LABEL_SIZES: readonly [number, ...number[]] = [22, 21, 20, 19, 18, 17, 16];
const LINE = 1.42;
/** Of the height reckoned with, which has to do for the tallest font. */
const SET_TIGHTER = 0.88;
const LEAST_ROW = 480;

const said = ({ label, note }: Figure, size: number): TextLine[] => [
  { text: label, size, isBold: true, before: 6 },
  ...(note ? [{ text: note, size: size - 2, before: 4 }] : []),
];

export function figuresPiece(sheet: Sheet, { items }: BlockOf<"kpi">, width: number, isAlone: boolean): Piece {
  if (isAlone)
    return rowsPiece(
      sheet,
      items.map(({ value, label, note }) => ({ name: value, said: label, note })),
      width,
      "figures",
    );
  const { palette } = sheet;
  const padding = paddingOf(sheet);
  const columns = width < LEAST_ROW ? 1 : items.length;
  const rows = items.length / columns;
  const inner = (width - GAP * (columns - 1)) / columns - 2 * padding.x;
  const saidHeight = (size: number) =>
    maxOf(
      items.map((item) => heightOf(said(item, size), inner)),
      0,
    );
  const high = (figure: number, size: number, extra: number) =>
    rows * (figure * LINE + saidHeight(size) + 2 * padding.y + extra) + GAP * (rows - 1);
  const widest = largestFit(FIGURE_SIZES, (size) => items.every(({ value }) => widthOf(value, size, true) <= inner));
  return {
    least: high(Math.min(36, widest), 16, 0),
    ideal: high(Math.min(60, widest), 20, 0),
    most: high(widest, 22, 64),
    draw(room) {
      const cells = divided(room, columns, items.length, GAP);
      const free = (cells[0]?.h ?? 0) - 2 * padding.y;
      const size = largestFit(LABEL_SIZES, (candidate) => saidHeight(candidate) + Math.min(44, widest) * LINE <= free);
      const figure = largestFit(
        FIGURE_SIZES,
        (candidate) => candidate <= widest && candidate * LINE + saidHeight(size) <= free,
      );
      return cells.flatMap((cell, at) => {
        const item = items[at];
        if (!item) return [];
        const { ops, inner: text } = panel(sheet, cell);
        const lines = said(item, size).map(
          (line, index): Paragraph => ({
            ...line,
            color: index === 0 ? palette.strong : palette.quiet,
          }),
        );
        const value = { text: item.value, size: figure, isBold: true, color: palette.accentText };
        // The figures stand at one height, whatever is said below them.
        const top = Math.max(0, (text.h - SET_TIGHTER * (figure * LINE + saidHeight(size))) / 2);
        return [...ops, box(sheet, { ...text, y: text.y + top, h: text.h - top }, [value, ...lines])];
      });
    },
  };
}
