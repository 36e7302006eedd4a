/** Makes the browser lay out each paragraph like the slide does: margins, bullets, spacing and baseline. */
import type { Node } from "prosemirror-model";
import { Decoration } from "prosemirror-view";
import type { ParagraphModel } from "../../../../pptx-runtime/file/index.ts";
import { cssFontFamily, toCanvasColor } from "../../../../pptx-runtime/paint/index.ts";
import {
  baselineOff,
  cutAtSharedMarks,
  emuToPx,
  formatAutoNum,
  hangingMarks,
  leftMarginEmu,
  lineH,
  PPT_SINGLE,
  paragraphNumbers,
  paragraphSpacing,
  ptToPx,
} from "../../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../../shared/index.ts";
import type { directionOf } from "../../editor/index.ts";
import { type Paragraph, type ParagraphFormat, type Run, WIDE_RE } from "../model/paragraphs.ts";
import { measureBaseline, measureBlank, measureFontBox } from "./font-box.ts";
import { cssFamilies, cssSize } from "./run-look.ts";
import { attrsOf, styleIn, toParagraph } from "./schema.ts";

export interface Setting {
  readonly scale: number;
  readonly fontScale: number;
  readonly lnSpcReduction: number;
  readonly direction: ReturnType<typeof directionOf>;
}

export function paragraphDecorations(doc: Node, setting: Setting): Decoration[] {
  // Every paragraph gets some text for this, so that an empty list item already shows its number.
  const numbers = paragraphNumbers(doc.children.map((node) => ({ ...attrsOf(node).format, runs: [{ text: "x" }] })));
  const decorations: Decoration[] = [];
  doc.forEach((node, at, index) => {
    const paragraph = toParagraph(node);
    const { bullet, rtl, align } = paragraph.format;
    const number = numbers[index];
    const mark =
      number === undefined ? bullet?.type === "char" && (bullet.char ?? "•") : formatAutoNum(number, bullet?.numType);
    const attrs = compact({
      style: `${paragraphCss(paragraph, Boolean(mark), setting)}; --blanks: ${blanksBefore(node, node.childCount)}`,
      dir: rtl ? "rtl" : align ? "ltr" : "auto",
      "data-align": align,
      "data-bullet": mark || undefined,
      "data-empty": node.content.size === 0 ? "" : undefined,
    });
    decorations.push(Decoration.node(at, at + node.nodeSize, attrs), ...inlineDecorations(node, at + 1, setting));
    if (paragraph.format.hangingPunct) decorations.push(...hangingDecorations(node, at + 1));
  });
  return decorations;
}

function inlineDecorations(paragraph: Node, start: number, setting: Setting): Decoration[] {
  const decorations: Decoration[] = [];
  paragraph.forEach((child, offset, index) => {
    const at = start + offset;
    if (child.type.name === "lineBreak") {
      const style = `margin-inline-start: ${blanksBefore(paragraph, index)}`;
      decorations.push(Decoration.node(at, at + 1, { nodeName: "span", style }));
    }
    const look = styleIn(child.marks)?.look;
    if (!look) return;
    if (look.latinFace !== look.wideFace && child.text && WIDE_RE.test(child.text)) {
      const style = `font-family: ${cssFontFamily(look.wideFace)}`;
      let from = at;
      for (const [place, { length }] of cutAtSharedMarks(child.text).entries()) {
        if (place % 2 === 1) decorations.push(Decoration.inline(from, from + length, { style }));
        from += length;
      }
    }
    if (!isUpright(setting)) return;
    // The font for Chinese is the only one here. As a fallback for the Latin font, it wouldn't be centred in the
    // column.
    const family = `font-family: ${cssFontFamily(look.wideFace)}`;
    // In stacked text, each character takes up the whole extent of its font.
    const { ascent, descent } = measureFontBox(look.wideFace, look.bold, look.italic);
    const spacing = `letter-spacing: calc(var(--spacing, 0px) + ${ascent + descent - 1}em)`;
    const style = setting.direction === "wordArtVert" ? `${family}; ${spacing}` : family;
    for (const { index: from, 0: wide } of child.text?.matchAll(new RegExp(`${WIDE_RE.source}+`, "g")) ?? [])
      decorations.push(Decoration.inline(at + from, at + from + wide.length, { style }));
  });
  return decorations;
}

/**
 * Marks the punctuation that may hang into the margin. Browsers don't support this, so the style sheet moves the marked
 * characters.
 */
function hangingDecorations(paragraph: Node, start: number): Decoration[] {
  const text = paragraph.textBetween(0, paragraph.content.size, "", "\ufffc");
  return hangingMarks(text).map((at) => Decoration.inline(start + at, start + at + 1, { "data-hanging": "" }));
}

/**
 * Returns a negative margin as wide as the spaces at the end of a line. The browser includes them when it aligns the
 * line, but the slide doesn't.
 */
function blanksBefore(paragraph: Node, childIndex: number): string {
  let points = 0;
  for (const { text = "", marks } of paragraph.children.slice(0, childIndex).reverse()) {
    const look = styleIn(marks)?.look;
    const count = text.length - text.replace(/ +$/, "").length;
    if (!look || count === 0) break;
    points += count * look.fontSize * measureBlank(look.latinFace, look.bold, look.italic);
    if (count < text.length) break;
  }
  return `calc(${-points} * var(--font-scale) * var(--pt))`;
}

/** A paragraph's margin and the indent of its first line. A negative indent is limited by the margin. */
export function marginsOf(format: ParagraphFormat, scale: number) {
  const margin = emuToPx(leftMarginEmu({ ...format, runs: [] }), scale);
  return { margin, indent: Math.max(emuToPx(format.indent ?? 0, scale), -margin) };
}

function paragraphCss({ format, runs }: Paragraph, hasBullet: boolean, setting: Setting): string {
  const bySize = runs.toSorted((a, b) => a.look.fontSize - b.look.fontSize);
  const [first, smallest] = [runs[0], bySize[0]];
  const largest = bySize.findLast(({ text }) => text.trim() !== "") ?? bySize.at(-1);
  if (!first || !smallest || !largest) return "";
  const { scale, fontScale } = setting;
  const model: ParagraphModel = { ...format, runs: [] };
  const sizePx = ptToPx(largest.look.fontSize * fontScale, scale);
  const height = lineH(model, sizePx, setting);
  const { before, after } = paragraphSpacing(model, PPT_SINGLE * sizePx, scale);
  const { margin, indent } = marginsOf(format, scale);
  const { bullet } = format;
  return [
    // The paragraph's own font size is a minimum for the height of every line, so it is that of the smallest text.
    `font-family: ${cssFamilies(largest.look)}`,
    `font-size: ${cssSize(smallest.look.fontSize)}`,
    `color: ${toCanvasColor(first.look.color)}`,
    ...(isUpright(setting) ? lineCss(model, sizePx, height) : lineCss(model, sizePx, height, { runs, largest })),
    `padding-inline-start: ${margin}px`,
    `text-indent: ${indent}px`,
    `--before: ${before}px`,
    `--after: ${after}px`,
    ...(hasBullet
      ? [
          `--hang: ${Math.max(-indent, 0)}px`,
          `--bullet-font: ${first.look.bold ? "bold" : ""} calc(${cssSize(first.look.fontSize)} * ${(bullet?.sizePct ?? 100) / 100}) / 0 ${bullet?.font ? cssFontFamily(bullet.font) : cssFamilies(first.look)}`,
          `--bullet-color: ${toCanvasColor(bullet?.color ?? first.look.color)}`,
        ]
      : []),
  ].join("; ");
}

/**
 * The height of a line, and the part of it above the baseline. They are relative to the font size unless the height is
 * exact. The browser centres the font's extent in the line, which puts the baseline `--middle` / 2 below the line's
 * centre.
 */
function lineCss(
  model: ParagraphModel,
  sizePx: number,
  height: number,
  text?: { readonly runs: readonly Run[]; readonly largest: Run },
): string[] {
  const length = (px: number) => (model.lineExact === undefined ? `${px / sizePx}em` : `${px}px`);
  // In vertical text, upright characters are centred in their column, as on the slide.
  const above = text ? baselineOff(model, height, sizePx * descentOf(text)) : height / 2;
  const middle = text ? 2 * measureBaseline(text.largest.look.latinFace, sizePx, height) - height : 0;
  return [`--line: ${length(height)}`, `--above: ${length(above)}`, `--middle: ${middle / sizePx}em`];
}

/** How far the fonts in a line reach below the baseline, in units of the largest font size. */
function descentOf({ runs, largest }: { readonly runs: readonly Run[]; readonly largest: Run }): number {
  const peers = runs.filter(({ look, text }) => look.fontSize === largest.look.fontSize && text.trim() !== "");
  const descents = [largest, ...peers].flatMap(({ text, look }) =>
    [look.latinFace, ...(WIDE_RE.test(text) ? [look.wideFace] : [])].map(
      (face) => measureFontBox(face, look.bold, look.italic).descent,
    ),
  );
  return Math.max(...descents);
}

function isUpright({ direction }: Setting): boolean {
  return direction === "eaVert" || direction === "wordArtVert";
}
