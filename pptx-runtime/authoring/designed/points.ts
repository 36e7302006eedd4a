/** Lays out sentences: bullet points, running text, and the page's conclusion. */
import { sumOf } from "../../../shared/index.ts";
import type { BlockOf } from "../blocks/content-block.ts";
import { bar, box, type Paragraph, type Sheet } from "./drawing.ts";
import { ground, inset, paddingOf, panel } from "./panels.ts";
import type { Piece } from "./piece.ts";
import { heightOf, largestFit, type TextLine, widthOf } from "./type-fit.ts";

const SIZES: readonly [number, ...number[]] = [28, 26, 25, 24, 23, 22, 21, 20, 19, 18, 17, 16];
const STATEMENT_SIZES: readonly [number, ...number[]] = [42, 38, 35, 32, 30, ...SIZES];
const USUAL = 22;
const MIN_SIZE = 16;
const SPACING = 112;
const MARKER = { w: 44, square: 10 };
const MAX_PANELS = 6;
const PANEL_GAP = 14;
/** In px: by how much a point's row may be higher than its text. */
const SPARE = { beside: 112, alone: 150 };
const STATEMENT = { x: 48, y: 40, spare: 120 };
/** Matches a short lead before a colon, which is set in bold. A colon within a time of day doesn't count. */
const LEAD = /^[^：:。，,]{2,40}(?:：|(?<!\d):|:(?!\d))/u;
const MAX_LEAD_EMS = 16;
const CALLOUT = { x: 28, y: 18, bar: 6, most: 26 };

/**
 * Lays out bullet points. A few that are the page's only content get panels, unless the template pack's cards look the
 * same.
 */
export function pointsPiece(
  sheet: Sheet,
  { items, numbered }: BlockOf<"bullets">,
  width: number,
  isAlone: boolean,
): Piece {
  const { palette } = sheet;
  const hasPanels = isAlone && items.length <= MAX_PANELS && palette.cards !== "headed" && palette.cards !== "ruled";
  const padding = hasPanels ? paddingOf(sheet).x : 0;
  const gap = hasPanels ? PANEL_GAP : 0;
  const inner = width - 2 * padding - MARKER.w;
  const line = (text: string, size: number): TextLine => ({ text, size, spacing: SPACING });
  const leads = leadTexts(items);
  const heights = (size: number) => items.map((item) => heightOf([line(item, size)], inner));
  const high = (size: number, extra: number) => sumOf(heights(size)) + items.length * extra + gap * (items.length - 1);
  return {
    least: high(MIN_SIZE, 8),
    ideal: high(USUAL, 28),
    most: high(SIZES[0], isAlone ? SPARE.alone : SPARE.beside),
    draw(room) {
      const size = largestFit(SIZES, (candidate) => high(candidate, 20) <= room.h);
      const needs = heights(size);
      const spare = Math.max(0, (room.h - high(size, 0)) / items.length);
      const equal = (room.h - gap * (items.length - 1)) / items.length;
      const isEven = needs.every((need) => need <= equal);
      let y = room.y;
      return needs.flatMap((need, at) => {
        const text = items[at] ?? "";
        const cell = { ...room, y, h: isEven ? equal : need + spare };
        y += cell.h + gap;
        const row = { ...cell, x: cell.x + padding };
        const lead = leads[at];
        const paragraph: Paragraph = { ...line(text, size), color: palette.text, ...(lead && { lead }) };
        const numeral = { text: String(at + 1), size: size + 4, isBold: true, color: palette.accentText };
        const square = { x: row.x, y: row.y + row.h / 2 - MARKER.square / 2, w: MARKER.square, h: MARKER.square };
        return [
          ...(hasPanels ? panel(sheet, cell).ops : at > 0 ? [bar(sheet, { ...cell, h: 1 }, palette.line)] : []),
          numbered
            ? box(sheet, { ...row, w: MARKER.w }, [numeral], { anchor: "ctr" })
            : bar(sheet, square, palette.accent, palette.corners === "round" ? "ellipse" : "rect"),
          box(sheet, { ...row, x: row.x + (numbered ? MARKER.w : 28), w: inner }, [paragraph], { anchor: "ctr" }),
        ];
      });
    },
  };
}

/**
 * The leads of the points, if every point has one. If only some points had a bold lead, they would seem more important
 * than the others.
 */
function leadTexts(items: readonly string[]): string[] {
  const leads = items.flatMap((text) => LEAD.exec(text)?.[0] ?? []);
  return leads.length === items.length && leads.every((lead) => widthOf(lead, 1, true) <= MAX_LEAD_EMS) ? leads : [];
}

/** Running text, or a large statement if it has the page to itself. */
export function textPiece(sheet: Sheet, text: string, width: number, isAlone: boolean): Piece {
  const { palette } = sheet;
  const sizes = isAlone ? STATEMENT_SIZES : SIZES;
  const across = isAlone ? STATEMENT.x : 0;
  const down = isAlone ? STATEMENT.y : 0;
  const at = (size: number): TextLine => ({ text, size, spacing: 120 });
  const high = (size: number) => heightOf([at(size)], width - 2 * across) + 2 * down;
  return {
    least: heightOf([at(MIN_SIZE)], width - 2 * across),
    ideal: high(USUAL),
    most: high(sizes[0]) + (isAlone ? STATEMENT.spare : 16),
    draw(room) {
      const size = largestFit(sizes, (candidate) => high(candidate) <= room.h);
      const paragraph = { ...at(size), color: isAlone ? palette.strong : palette.text };
      if (!isAlone) return [box(sheet, room, [paragraph])];
      const isBare = palette.cards === "ruled" || palette.cards === "outlined";
      return [
        ...(isBare ? [] : ground(sheet, room, palette.soft)),
        bar(sheet, { ...room, w: CALLOUT.bar }, palette.accent),
        box(sheet, inset(room, across, 0), [paragraph], { anchor: "ctr" }),
      ];
    },
  };
}

/** A callout, for the one sentence that matters most on a page. */
export function calloutPiece(sheet: Sheet, { text }: Pick<BlockOf<"callout">, "text">, width: number): Piece {
  const { palette } = sheet;
  const inner = width - 2 * CALLOUT.x;
  const at = (size: number): TextLine => ({ text, size, isBold: true });
  const high = (size: number) => heightOf([at(size)], inner) + 2 * CALLOUT.y;
  return {
    least: high(MIN_SIZE),
    ideal: high(USUAL),
    most: high(CALLOUT.most) + 24,
    draw(room) {
      const size = largestFit(SIZES, (candidate) => candidate <= CALLOUT.most && high(candidate) <= room.h + 1);
      const fill = { band: palette.strong, tint: palette.soft, bar: undefined }[palette.callout];
      const color = fill === palette.strong ? palette.on(palette.strong) : palette.strong;
      const marks = palette.callout === "band" ? [] : [bar(sheet, { ...room, w: CALLOUT.bar }, palette.accent)];
      return [
        ...(fill ? ground(sheet, room, fill) : []),
        ...marks,
        box(sheet, { ...room, x: room.x + CALLOUT.x, w: inner }, [{ ...at(size), color }], { anchor: "ctr" }),
      ];
    },
  };
}
