/** Draws the shapes of composed pages, as ops in px of a page of 1280 × 720. */
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";
import type { Palette } from "./palette.ts";
import { evenLines, heightOf, maxWidthOf, type TextLine } from "./type-fit.ts";

const MIN_LABEL_SIZE = 16;
/** In px: the margin above and below a text in the middle of its card. */
const MARGIN = 6;
/** The reserve for longer wording, before the text has to shrink, relative to the height of the text. */
export const LEEWAY = 0.25;

export interface Sheet {
  readonly slideIndex: number;
  readonly palette: Palette;
}

export interface Paragraph extends TextLine {
  readonly color: string;
  /** The beginning of the text, which is set in bold. */
  readonly lead?: string;
}

interface BoxLook {
  readonly kind?: string;
  readonly fill?: string;
  readonly stroke?: string;
  readonly align?: "left" | "center" | "right";
  readonly anchor?: "t" | "ctr" | "b";
  /** The inset at both sides. */
  readonly inset?: number;
}

/** Draws a shape with text. If the text is edited later, it shrinks to fit, also in other programs. */
export function box(
  { slideIndex }: Sheet,
  { x, y, w, h }: PxRect,
  paragraphs: readonly Paragraph[] = [],
  look: BoxLook = {},
): OpRecord {
  const { kind = "textbox", fill, stroke, align = "left", anchor = "t", inset = 0 } = look;
  const margin = kind === "textbox" && anchor === "ctr" ? MARGIN : 0;
  return {
    op: "addElement",
    target: { slide: slideIndex },
    kind,
    themed: true,
    offset: { x, y, cx: w, cy: h },
    ...(fill && { fill }),
    ...(stroke && { stroke: { color: stroke, width: 1 } }),
    ...(paragraphs.length > 0 && {
      paragraphs: paragraphs.map((paragraph) => {
        return paragraphModel({ ...paragraph, text: evenLines(paragraph, w - 2 * inset) }, align);
      }),
      bodyPr: { wrap: "square", autofit: "shrink", anchor, insets: { l: inset, t: margin, r: inset, b: margin } },
    }),
  };
}

function paragraphModel({ text, lead, size, color, isBold = false, spacing, before }: Paragraph, align: string) {
  const run = { text, fontSize: size, color, bold: isBold };
  const isLed = lead !== undefined && text.startsWith(lead);
  return {
    runs: isLed
      ? [
          { ...run, text: lead, bold: true },
          { ...run, text: text.slice(lead.length) },
        ]
      : [run],
    align,
    ...(spacing && { lineSpacingPct: spacing }),
    ...(before && { spaceBeforePt: before * 0.75 }),
  };
}

/** The size at which each of several labels fits on one line, unless that is too small to read. */
export function labelSize(texts: readonly string[], wanted: number, width: number): number {
  return Math.max(MIN_LABEL_SIZE, Math.min(wanted, Math.floor(width / Math.max(1, maxWidthOf(texts, 1)))));
}

/** Draws a label. `spare` is extra width at its right, for fonts that run wider than estimated. */
export function label(sheet: Sheet, place: PxRect, text: Paragraph, spare: number): OpRecord {
  return box(sheet, { ...place, w: place.w + spare }, [text], { anchor: "ctr" });
}

/**
 * Draws a text at the top of its room, in a frame of about its own height. A much higher frame would look empty when
 * somebody edits it.
 */
export function textAtTop(sheet: Sheet, room: PxRect, text: readonly Paragraph[]): OpRecord {
  return box(sheet, { ...room, h: Math.min(room.h, (1 + LEEWAY) * heightOf(text, room.w) + 4) }, text);
}

export function bar(sheet: Sheet, place: PxRect, fill: string, kind = "rect"): OpRecord {
  return box(sheet, place, [], { kind, fill });
}

/** Divides a box into equal cells, in rows of `columns` cells. */
export function divided({ x, y, w, h }: PxRect, columns: number, count: number, gap: number): PxRect[] {
  const rows = Math.ceil(count / columns);
  const [wide, high] = [(w - gap * (columns - 1)) / columns, (h - gap * (rows - 1)) / rows];
  return Array.from({ length: count }, (_, index) => ({
    x: x + (index % columns) * (wide + gap),
    y: y + Math.floor(index / columns) * (high + gap),
    w: wide,
    h: high,
  }));
}
