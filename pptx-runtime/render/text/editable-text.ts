/**
 * Prepares a text body for the editor that covers it: its paragraphs and runs, with the fonts in which they are drawn.
 */
import { clamp, compact, unlessEmpty } from "../../../shared/index.ts";
import {
  DEEPEST_LEVEL,
  decodeRunLink,
  type ParagraphModel,
  type RunModel,
  type TextBodyModel,
} from "../../file/index.ts";
import { ptToPx } from "../tree/index.ts";
import type { TextMetrics, TextRunStyle } from "./metrics.ts";
import { characterMark, drawnBullet } from "./paragraph/bullets.ts";
import { DEFAULT_TEXT_COLOR, runLook } from "./paragraph/run-look.ts";
import { latinStyle, runStyle } from "./run-style.ts";

export function editableText({ paragraphs, anchor = "top", numCol, spcCol }: TextBodyModel, metrics: TextMetrics) {
  return compact({ paragraphs: paragraphs.map((at) => editableParagraph(at, metrics)), anchor, numCol, spcCol });
}

/**
 * The spacing of a paragraph. The fields are listed one by one, since all others stay in the document and aren't sent.
 */
function spacingOf(paragraph: ParagraphModel) {
  const { align, lineHeight, lineExact, spaceBefore, spaceAfter, spaceBeforePct, spaceAfterPct } = paragraph;
  const { marL, indent, rtl, hangingPunct, tabStops, tabSpacing } = paragraph;
  const spacing = { lineHeight, lineExact, spaceBefore, spaceAfter, spaceBeforePct, spaceAfterPct };
  return { align, ...spacing, marL, indent, rtl, hangingPunct, tabStops: tabStops && [...tabStops], tabSpacing };
}

function editableParagraph(paragraph: ParagraphModel, metrics: TextMetrics) {
  const { runs, level = 0 } = paragraph;
  const bullet = paragraph.bullet && drawnBullet(paragraph.bullet);
  const mark = bullet?.type === "char" ? characterMark(bullet, metrics) : undefined;
  const font =
    mark?.fontFamily && faceOf(latinStyle(runStyle(runs[0] ?? {}, 1, 1), mark.fontFamily), mark.text, metrics);
  return {
    format: compact({
      ...spacingOf(paragraph),
      level: clamp(level, 0, DEEPEST_LEVEL) || undefined,
      bullet: bullet && compact({ ...bullet, char: mark?.text, font, mediaRef: undefined }),
    }),
    runs: (runs.length > 0 ? runs : [{ text: "" }]).map((run) => editableRun(run, metrics)),
  };
}

const LATIN_RE = /\p{Script=Latin}/u;

function editableRun(run: RunModel, metrics: TextMetrics) {
  const style = runStyle(run, 1, 1);
  const [latin, wide] = [latinStyle(style), { ...style, fontFamily: style.eaFont ?? style.fontFamily }];
  const look = compact({
    fontFamily: style.fontFamily,
    latinFamily: LATIN_RE.test(run.text) && latin.fontFamily !== style.fontFamily ? latin.fontFamily : undefined,
    latinFace: faceOf(latin, "a", metrics),
    wideFace: faceOf(wide, "中", metrics),
    fontSize: run.fontSize ?? style.fontSizePx / ptToPx(1, 1),
    bold: style.bold,
    italic: style.italic,
    underline: run.underline ?? false,
    strike: run.strike ?? false,
    color: run.color ?? DEFAULT_TEXT_COLOR,
    baseline: run.baseline ?? 0,
    link: decodeRunLink(run.hyperlink ?? ""),
    kerning: style.kerning !== false && !metrics.substituted?.(latin),
    highlight: run.highlight,
    letterSpacing: run.letterSpacing,
    cap: run.cap,
    effects: letterEffects(run),
  });
  return compact({ text: run.text, field: run.field, look });
}

function faceOf(style: TextRunStyle, text: string, metrics: TextMetrics): string {
  return metrics.displayFamily?.(style, text) ?? style.fontFamily;
}

/** The scale at which a pixel is a point. */
const POINT_SCALE = 1 / ptToPx(1);

function letterEffects(run: RunModel) {
  const { outline, gradient, glow, shadow } = runLook(run, POINT_SCALE);
  return unlessEmpty(compact({ isHollow: run.hollow, outline, gradient, glow, shadow }));
}
