/** The shapes that composed pages are made of, as ops in px of a page of 1280 × 720. */
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";
import type { Palette } from "./palette.ts";
import { type TextLine, widthOf } from "./type-fit.ts";

const LEAST_LABEL = 16;

export interface Sheet {
  readonly slideIndex: number;
  readonly palette: Palette;
}

export interface Paragraph extends TextLine {
  readonly color: string;
  /** Said first, in bold. */
  readonly lead?: string;
}

interface BoxLook {
  readonly kind?: string;
  readonly fill?: string;
  readonly stroke?: string;
  readonly align?: "left" | "center" | "right";
  readonly anchor?: "t" | "ctr" | "b";
  /** At both sides. */
  readonly inset?: number;
  readonly wrap?: "none";
}

export function box(
  { slideIndex }: Sheet,
  { x, y, w, h }: PxRect,
  paragraphs: readonly Paragraph[] = [],
  look: BoxLook = {},
): OpRecord {
  const { kind = "textbox", fill, stroke, align = "left", anchor = "t", inset = 0, wrap = "square" } = look;
  return {
    op: "addElement",
    target: { slide: slideIndex },
    kind,
    themed: true,
    offset: { x, y, cx: w, cy: h },
    ...(fill && { fill }),
    ...(stroke && { stroke: { color: stroke, width: 1 } }),
    ...(paragraphs.length > 0 && {
      paragraphs: paragraphs.map((paragraph) => paragraphModel(paragraph, align)),
      bodyPr: { wrap, anchor, insets: { l: inset, t: 0, r: inset, b: 0 } },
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

/** Stays on one line as long as it can be read so, also in a font that runs wider than was reckoned. */
export function label(sheet: Sheet, place: PxRect, said: Paragraph, look: BoxLook = {}): OpRecord {
  const room = place.w - 2 * (look.inset ?? 0);
  const fitting = Math.floor((said.size * room) / widthOf(said.text, said.size, said.isBold));
  const size = Math.max(LEAST_LABEL, Math.min(said.size, fitting));
  return box(sheet, place, [{ ...said, size }], { ...look, ...(fitting >= LEAST_LABEL && { wrap: "none" }) });
}

export function bar(sheet: Sheet, place: PxRect, fill: string, kind = "rect"): OpRecord {
  return box(sheet, place, [], { kind, fill });
}

/** Equal cells beside each other, or below. */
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
