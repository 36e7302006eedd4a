/** Handles the line that many decks have below the title of each page, such as its translation. */
import { mapValues } from "../../../shared/index.ts";
import { centreInside, collectNodeInfos, hasText, type NodeInfo } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { withLooksOf } from "../drawn/peer-looks.ts";
import { boxOf, textOf } from "../drawn/sent-texts.ts";
import { isSamePlace } from "../habits/page-frame.ts";
import { gapBelowTitle, named } from "./final-look.ts";
import { inPlacesLooks } from "./placed-texts.ts";

/** The minimum share of the deck's pages that have the line, for other pages to need it as well. */
const USUAL = 0.6;
/** The maximum height of the line, relative to the page. */
const LINE = 0.1;

interface UsualLine {
  readonly line: NodeInfo;
  /** A page that has the line. */
  readonly page: RenderSlide;
}

export function usualLine(slides: readonly RenderSlide[]): UsualLine | undefined {
  const lines = slides.flatMap((page) => {
    const line = gapBelowTitle(page, true)?.info;
    return line && hasText(line) && !line.text.includes("\n") && line.h <= LINE * page.heightPx ? { line, page } : [];
  });
  const isUsual = ({ line }: UsualLine) =>
    lines.filter((other) => isSamePlace(other.line, line)).length >= USUAL * slides.length;
  return lines.length > 1 ? lines.find(isUsual) : undefined;
}

/** The line that the other pages have, if this page has nothing in its position. */
export function lackingLine(slides: readonly RenderSlide[], slideIndex: number): UsualLine | undefined {
  const slide = slides[slideIndex];
  const usual = usualLine(slides.filter((page) => page !== slide));
  if (!slide || !usual || !gapBelowTitle(slide, true)) return undefined;
  const isFree = ({ locked, ...info }: NodeInfo) => locked || !centreInside(usual.line, info);
  return collectNodeInfos(slide).every(isFree) ? usual : undefined;
}

/** Reports an empty strip where most pages have a line of text below their title. */
export function missingLine(slides: readonly RenderSlide[], slideIndex: number): string[] {
  const { line } = lackingLine(slides, slideIndex) ?? {};
  if (!line) return [];
  const { x, y, w, h } = mapValues({ x: line.x, y: line.y, w: line.w, h: line.h }, Math.round);
  return [
    `Most pages have a line below their title, such as ${named(line)}, and this one has none. Its place is at (${x}, ${y}), ${w}×${h}px.`,
  ];
}

/** Finds the text that an agent draws in the line's place, and gives it the place and the looks of the line. */
export function sentLine(
  ops: readonly OpRecord[],
  usual: UsualLine | undefined,
  fonts: readonly (string | undefined)[],
): { readonly sent: OpRecord; readonly op: OpRecord } | undefined {
  if (!usual) return undefined;
  const { line, page } = usual;
  const sent = ops.find((op) => {
    const box = op.op === "addElement" && op.kind === "textbox" ? boxOf(op) : undefined;
    const text = textOf(op.paragraphs).trim();
    return box && text && !text.includes("\n") && box.h <= LINE * page.heightPx && centreInside(box, line);
  });
  if (!sent) return undefined;
  const paragraphs = inPlacesLooks(Array.isArray(sent.paragraphs) ? sent.paragraphs : []);
  const placed = { ...sent, offset: { x: line.x, y: line.y, cx: line.w, cy: line.h }, paragraphs };
  return { sent, op: withLooksOf(line, placed, page, fonts) };
}
