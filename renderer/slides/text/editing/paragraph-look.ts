/** Makes the browser set each paragraph as the slide's own layout does: margins, bullets, spacing and baseline. */
import type { Node } from "prosemirror-model";
import { Decoration } from "prosemirror-view";
import type { ParagraphModel } from "../../../../pptx-runtime/pptx-engine/index.ts";
import { cssFontFamily, toCanvasColor } from "../../../../pptx-runtime/pptx-paint/index.ts";
import {
  baselineOff,
  emuToPx,
  formatAutoNum,
  leftMarginEmu,
  lineH,
  PPT_SINGLE,
  paragraphNumbers,
  paragraphSpacing,
  ptToPx,
} from "../../../../pptx-runtime/pptx-render/portable.ts";
import { compact } from "../../../../shared/index.ts";
import type { Paragraph, Run } from "../model/paragraphs.ts";
import { measureFontBox } from "./font-box.ts";
import { attrsOf, cssFamilies, cssSize, toParagraph } from "./schema.ts";

export interface Setting {
  readonly scale: number;
  readonly fontScale: number;
  readonly lnSpcReduction: number;
}

const WIDE_RE = /[\u2e80-\ud7ff\uf900-\uffef]/;

export function paragraphDecorations(doc: Node, setting: Setting): Decoration[] {
  // An empty item shows the number that it is about to get.
  const numbers = paragraphNumbers(doc.children.map((node) => ({ ...attrsOf(node).format, runs: [{ text: "x" }] })));
  const decorations: Decoration[] = [];
  doc.forEach((node, at, index) => {
    const paragraph = toParagraph(node);
    const { bullet, rtl, align } = paragraph.format;
    const number = numbers[index];
    const mark =
      number === undefined ? bullet?.type === "char" && (bullet.char ?? "•") : formatAutoNum(number, bullet?.numType);
    const attrs = compact({
      style: paragraphCss(paragraph, Boolean(mark), setting),
      dir: rtl ? "rtl" : align ? "ltr" : "auto",
      "data-align": align,
      "data-bullet": mark || undefined,
      "data-empty": node.content.size === 0 ? "" : undefined,
    });
    decorations.push(Decoration.node(at, at + node.nodeSize, attrs));
  });
  return decorations;
}

function paragraphCss({ format, runs }: Paragraph, hasBullet: boolean, setting: Setting): string {
  const bySize = runs.toSorted((a, b) => a.look.fontSize - b.look.fontSize);
  const [first, smallest, largest] = [runs[0], bySize[0], bySize.at(-1)];
  if (!first || !smallest || !largest) return "";
  const { scale, fontScale } = setting;
  const model: ParagraphModel = { ...format, runs: [] };
  const sizePx = ptToPx(largest.look.fontSize * fontScale, scale);
  const height = lineH(model, sizePx, setting);
  const { before, after } = paragraphSpacing(model, PPT_SINGLE * sizePx, scale);
  const margin = emuToPx(leftMarginEmu(model), scale);
  const indent = Math.max(emuToPx(format.indent ?? 0, scale), -margin);
  const { bullet } = format;
  return [
    // The paragraph's own font props up every line, so it must not be larger than any of its text.
    `font-family: ${cssFamilies(smallest.look)}`,
    `font-size: ${cssSize(smallest.look.fontSize)}`,
    `color: ${toCanvasColor(first.look.color)}`,
    `line-height: ${format.lineExact === undefined ? height / sizePx : `${height}px`}`,
    `inset-block-start: ${baselineDrift(model, runs, largest, sizePx, height)}px`,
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

/** The browser centres a font's extent in the line; on a slide the baseline follows from the line's height. */
function baselineDrift(
  model: ParagraphModel,
  runs: readonly Run[],
  { look }: Run,
  sizePx: number,
  height: number,
): number {
  const latin = measureFontBox(look.latinFace, look.bold, look.italic);
  const isWide = runs.some(({ text }) => WIDE_RE.test(text));
  const descent = Math.max(latin.descent, isWide ? measureFontBox(look.wideFace, look.bold, look.italic).descent : 0);
  return baselineOff(model, height, descent * sizePx) - (height + (latin.ascent - latin.descent) * sizePx) / 2;
}
