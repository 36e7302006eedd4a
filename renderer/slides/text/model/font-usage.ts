/** Reads the fonts of drawn text. */
import { ptToPx, type RenderNode, statedSizePx, type TextLayout } from "../../../../pptx-runtime/render/portable.ts";
import type { Font, Written } from "./formatting.ts";
import { WIDE_RE } from "./paragraphs.ts";

export function layoutsOf(node: RenderNode): TextLayout[] {
  if (node.type === "group") return node.children.flatMap(layoutsOf);
  if (node.type === "table") return node.cells.flatMap(({ text }) => text ?? []);
  return (node.type === "shape" || node.type === "text") && node.text ? [node.text] : [];
}

/** The fonts of an element's text, with an entry for each drawn piece. Bullets and spaces aren't included. */
export function fontUsage(node: RenderNode, scale: number): Written<Font>[] {
  return layoutsOf(node).flatMap(({ lines, fontScale }) =>
    lines
      .flatMap(({ runs }) => runs)
      .filter(({ isBullet, text }) => !isBullet && text.trim() !== "")
      .map((run) => ({
        isWide: WIDE_RE.test(run.text),
        font: {
          fontFamily: run.srcFontFamily ?? run.fontFamily,
          fontSize: Math.round((2 * statedSizePx(run)) / ptToPx(1, scale * fontScale || 1)) / 2,
          bold: run.bold,
          italic: run.italic,
          underline: run.underline,
          strike: run.strike ?? false,
          color: run.color,
          baseline: run.baselinePct ?? 0,
        },
      })),
  );
}
