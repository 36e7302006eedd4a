/** The lines of a box, at sizes that fit it by estimate: no font is measured. Lengths are EMU, sizes points. */
import { EMU_PER_PT } from "../../../shared/index.ts";
import type { DiagramLine } from "./boxes.ts";
import type { DiagramNode } from "./data-model.ts";

const LINE_HEIGHT_EM = 1.35;
const CHARACTER_WIDTH_EM = 0.62;
const DEFAULT_CAP_PT = 26;

/** The size at which a number of lines fits a height. */
export function fitSize(height: number, lineCount: number, cap = DEFAULT_CAP_PT): number {
  return Math.max(8, Math.min(cap, ((height / EMU_PER_PT) * 0.82) / Math.max(lineCount, 1) / LINE_HEIGHT_EM));
}

/** The size at which texts fit a box when they wrap, and no word is broken. */
export function fitSizeW(height: number, width: number, texts: readonly string[], cap = DEFAULT_CAP_PT): number {
  const minSize = 6;
  const widthPt = (width / EMU_PER_PT) * 0.92;
  const heightPt = (height / EMU_PER_PT) * 0.9;
  if (widthPt <= 0 || heightPt <= 0) return minSize;

  const longestWord = texts.flatMap((text) => text.split(/\s+/)).reduce((most, word) => Math.max(most, word.length), 0);
  let size = Math.min(fitSize(height, texts.length, cap), widthPt / (CHARACTER_WIDTH_EM * longestWord));
  const wrappedLines = (text: string) => Math.max(1, Math.ceil((CHARACTER_WIDTH_EM * text.length * size) / widthPt));
  for (let attempt = 0; attempt < 3; attempt++) {
    const needed = LINE_HEIGHT_EM * texts.reduce((sum, text) => sum + wrappedLines(text), 0) * size;
    if (needed <= heightPt) break;
    size *= Math.sqrt(heightPt / needed);
  }
  return Math.max(minSize, size);
}

export function plainLines(texts: readonly string[], sizePt: number, bold?: boolean): DiagramLine[] {
  return texts.map((text) => ({ text, lvl: 0, sizePt, bold }));
}

/** The texts of a node's descendants as bullets, each node's before its children's. */
export function dgmBulletLines(node: DiagramNode, sizePt: number, lvl = 1): DiagramLine[] {
  return node.children.flatMap((child) => [
    ...child.texts.map((text) => ({ text, lvl, sizePt })),
    ...dgmBulletLines(child, sizePt, lvl + 1),
  ]);
}

export function bulletTexts(node: DiagramNode): string[] {
  return node.children.flatMap((child) => [...child.texts, ...bulletTexts(child)]);
}

/** A node's texts fitted to a height, with room for `linesPerText` lines each. */
export function fittedTexts(node: DiagramNode, height: number, cap?: number, linesPerText = 1): DiagramLine[] {
  return plainLines(node.texts, fitSize(height, Math.max(node.texts.length, 1) * linesPerText, cap));
}

/** A node's bullets fitted to a height, with room for `linesPerText` lines each. */
export function fittedBullets(node: DiagramNode, height: number, cap: number, linesPerText = 1): DiagramLine[] {
  return dgmBulletLines(node, fitSize(height, Math.max(bulletTexts(node).length, 1) * linesPerText, cap));
}

/** Texts fitted to a box in which they wrap. */
export function wrappedTexts(texts: readonly string[], height: number, width: number, cap?: number): DiagramLine[] {
  return plainLines(texts, fitSizeW(height, width, texts, cap));
}
