/**
 * Computes text sizes that fit a box. They are estimates without measuring any font. Lengths are in EMU, sizes in
 * points.
 */
import { EMU_PER_PT } from "../../../shared/index.ts";
import { DEFAULT_BODY_INSETS } from "../model/index.ts";
import { BULLET_MARGIN_EMU, type DiagramBox, type DiagramLine } from "./boxes.ts";
import type { DiagramNode, DiagramText } from "./data-model.ts";

const LINE_HEIGHT_EM = 1.35;
const CHARACTER_WIDTH_EM = 0.62;
const DEFAULT_CAP_PT = 26;
const AVERAGE_WIDTH_EM = 0.5;
const WRAPPED_LINE_EM = 1.2;
const FULL_WIDTH = /[\u1100-\u11FF\u2E80-\uA4CF\uAC00-\uD7AF\uF900-\uFAFF\uFF00-\uFF60]/gu;
const LATIN = /[!-\u024F]/g;
const NARROW = /[fijlrtI.,:;'!|]/g;
const BOLD_WIDENING = 1.07;
const MIN_SIZE_PT = 5;
const MIN_SCALE = 0.15;
const MAX_SIZE_PT = 30;
const MAX_BULLET_SIZE_PT = 20;
const [INSET_X_EMU, INSET_Y_EMU] = [DEFAULT_BODY_INSETS.l, DEFAULT_BODY_INSETS.t];

/** The parts of the width and height that text can use in shapes with cut corners. */
const TEXT_SHARES: Readonly<Record<string, readonly [x: number, y: number]>> = {
  chevron: [0.55, 0.55],
  downArrowCallout: [1, 0.65],
  rightArrow: [0.9, 0.75],
};

/** The text size with which a number of lines fits a height. */
export function fitSize(height: number, lineCount: number, cap = DEFAULT_CAP_PT): number {
  return Math.max(8, Math.min(cap, ((height / EMU_PER_PT) * 0.82) / Math.max(lineCount, 1) / LINE_HEIGHT_EM));
}

/** The text size with which texts fit a box if they wrap, without breaking a word. */
export function fitSizeW(height: number, width: number, texts: readonly DiagramText[], cap = DEFAULT_CAP_PT): number {
  const minSize = 6;
  const widthPt = (width / EMU_PER_PT) * 0.92;
  const heightPt = (height / EMU_PER_PT) * 0.9;
  if (widthPt <= 0 || heightPt <= 0) return minSize;

  const longestWord = texts
    .flatMap(({ text }) => text.split(/\s+/))
    .reduce((most, word) => Math.max(most, word.length), 0);
  let size = Math.min(fitSize(height, texts.length, cap), widthPt / (CHARACTER_WIDTH_EM * longestWord));
  const wrappedLines = ({ text }: DiagramText) =>
    Math.max(1, Math.ceil((CHARACTER_WIDTH_EM * text.length * size) / widthPt));
  for (let attempt = 0; attempt < 3; attempt++) {
    const needed = LINE_HEIGHT_EM * texts.reduce((sum, text) => sum + wrappedLines(text), 0) * size;
    if (needed <= heightPt) break;
    size *= Math.sqrt(heightPt / needed);
  }
  return Math.max(minSize, size);
}

/**
 * Enlarges texts as far as they fit with wrapped lines and without breaking a word. Boxes with the same shape and size
 * get the same text size. The sizes from the layouts are only estimates, of which the proportions within a box are
 * kept.
 */
export function withFittingText(boxes: readonly DiagramBox[]): DiagramBox[] {
  const kindOf = ({ rect, prst }: DiagramBox) => [prst, Math.round(rect[2]), Math.round(rect[3])].join();
  const sizes = new Map<string, number>();
  const keyOf = (box: DiagramBox, { lvl }: DiagramLine) => [kindOf(box), lvl].join();
  for (const box of boxes) {
    const scale = fittingScale(box);
    for (const line of box.lines ?? []) {
      const size = Math.min(line.sizePt * scale, sizes.get(keyOf(box, line)) ?? Infinity);
      sizes.set(keyOf(box, line), Math.max(size, MIN_SIZE_PT));
    }
  }
  return boxes.map((box) => ({
    ...box,
    lines: box.lines?.map((line) => ({ ...line, sizePt: sizes.get(keyOf(box, line)) ?? line.sizePt })),
  }));
}

function fittingScale({ rect, prst = "rect", lines = [], insets = [INSET_Y_EMU, INSET_Y_EMU] }: DiagramBox): number {
  const [shareX, shareY] = /rect/i.test(prst) ? [1, 1] : (TEXT_SHARES[prst] ?? [0.75, 0.75]);
  const width = (shareX * rect[2] - 2 * INSET_X_EMU) / EMU_PER_PT;
  const height = (shareY * rect[3] - insets[0] - insets[1]) / EMU_PER_PT;
  if (lines.length === 0 || width <= 0 || height <= 0) return 1;
  const rowsAt = ({ text, lvl, sizePt }: DiagramLine, scale: number) => {
    const room = Math.max(width - (lvl * BULLET_MARGIN_EMU) / EMU_PER_PT, sizePt * scale);
    return Math.max(1, Math.ceil((textWidthEm(text) * sizePt * scale) / room));
  };
  const fits = (scale: number) =>
    lines.reduce((sum, line) => sum + rowsAt(line, scale) * WRAPPED_LINE_EM * line.sizePt * scale, 0) <= height &&
    lines.every(({ text, sizePt, bold, runs }) => {
      const em = sizePt * scale * (bold || runs.some((run) => run.bold) ? BOLD_WIDENING : 1);
      return text.split(/\s+/).every((word) => longestPieceEm(word) * em <= width);
    });
  let scale = Math.min(...lines.map(({ lvl, sizePt }) => (lvl === 0 ? MAX_SIZE_PT : MAX_BULLET_SIZE_PT) / sizePt));
  while (scale > MIN_SCALE && !fits(scale)) scale *= 0.93;
  return scale;
}

function textWidthEm(text: string): number {
  const wide = text.match(FULL_WIDTH)?.length ?? 0;
  return wide + AVERAGE_WIDTH_EM * (text.length - wide);
}

/** The width of the longest part of a word that can't be broken. Breaks are possible between full-width characters. */
function longestPieceEm(word: string): number {
  return Math.max(...word.split(FULL_WIDTH).map(pieceWidthEm), 0);
}

/**
 * With an average width, short words without narrow letters would break. The letters are counted a little wider than
 * they are, since rounded corners take some of the room.
 */
function pieceWidthEm(piece: string): number {
  const latin = piece.match(LATIN)?.length ?? 0;
  const narrow = piece.match(NARROW)?.length ?? 0;
  return AVERAGE_WIDTH_EM * (piece.length - latin) + 0.62 * (latin - narrow) + 0.32 * narrow;
}

export function plainLines(texts: readonly DiagramText[], sizePt: number, bold?: boolean): DiagramLine[] {
  return texts.map((text) => ({ ...text, lvl: 0, sizePt, bold }));
}

/** The texts of a node's descendants as bullets. Those of a node come before those of its children. */
export function dgmBulletLines(node: DiagramNode, sizePt: number, lvl = 1): DiagramLine[] {
  return node.children.flatMap((child) => [
    ...child.texts.map((text) => ({ ...text, lvl, sizePt })),
    ...dgmBulletLines(child, sizePt, lvl + 1),
  ]);
}

export function bulletTexts(node: DiagramNode): DiagramText[] {
  return node.children.flatMap((child) => [...child.texts, ...bulletTexts(child)]);
}

/** A node's texts in a size that fits a height, with `linesPerText` lines for each. */
export function fittedTexts(node: DiagramNode, height: number, cap?: number, linesPerText = 1): DiagramLine[] {
  return plainLines(node.texts, fitSize(height, Math.max(node.texts.length, 1) * linesPerText, cap));
}

/** A node's bullets in a size that fits a height, with `linesPerText` lines for each. */
export function fittedBullets(node: DiagramNode, height: number, cap: number, linesPerText = 1): DiagramLine[] {
  return dgmBulletLines(node, fitSize(height, Math.max(bulletTexts(node).length, 1) * linesPerText, cap));
}

/** Texts in a size that fits a box in which they wrap. */
export function wrappedTexts(
  texts: readonly DiagramText[],
  height: number,
  width: number,
  cap?: number,
): DiagramLine[] {
  return plainLines(texts, fitSizeW(height, width, texts, cap));
}
