/** Keeps headings and figures on one line, and words whole, when the entries of a row become narrower. */
import { groupBy, maxOf, minOf, sumOf } from "../../../shared/index.ts";
import { layoutOf, type NodeInfo, nodeIndex, unwrappedLines, wordsOf } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { heightOf, largestFit, lineCount, widthOf } from "../designed/type-fit.ts";

/** The smallest size that is still worth it. If a text needs a smaller one, it is better on two lines. */
const SMALLEST = 0.75;
/** The same for a word that would otherwise be broken. */
const SMALLEST_WORD = 0.6;
/** The factors to try until a text fits its card. */
const SMALLER = [0.9, 0.8, 0.7, 0.6];
/** Estimated heights are those of the highest fonts in use. */
const LEEWAY = 0.88;
/** Chinese and Japanese may be broken after any letter. */
const WORD = /[^\s\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]+/gu;

/** A line that is a single word or figure, which in Chinese and Japanese is a few letters. */
const LABEL = /^\S{1,6}$/u;

/** A text that an entry has after the change. */
export interface EntryText {
  /** The same for the corresponding texts of all entries. */
  readonly role: string;
  /** The element, or the one that was copied. */
  readonly info: NodeInfo;
  /** The words, if they are new. */
  readonly lines?: readonly string[] | undefined;
  readonly box: PxRect;
  /** The element for ops. */
  readonly address: { readonly el: string; readonly group?: string | undefined };
}

/** Ops that make the texts of equal cards smaller together, until new ones and those on narrower cards fit. */
export function inCards(texts: readonly EntryText[], page: RenderSlide, slide: unknown): OpRecord[] {
  const nodes = nodeIndex(page);
  return [...groupBy(texts, ({ role }) => role).values()].flatMap((alike) => {
    const layouts = alike.flatMap(({ info }) => layoutOf(nodes.get(info.id)) ?? []);
    const largest = maxOf(
      layouts.flatMap(wordsOf).map(({ fontSizePx }) => fontSizePx),
      0,
    );
    const isHeld = (by: number) =>
      alike.every(({ info, lines, box }) => {
        const layout = layoutOf(nodes.get(info.id));
        const isChanged = lines !== undefined || box.w < info.w;
        if (!info.fill || !layout || !isChanged) return true;
        const { l, t, r, b } = layout.insets;
        const starts = layout.lines.filter(({ paraStart }) => paraStart);
        const sized = (lines ?? info.text.split("\n")).map((text, at) => {
          const [run] = (starts[at] ?? starts.at(-1))?.runs ?? [];
          return { text, size: by * (run?.fontSizePx ?? largest), isBold: run?.bold === true };
        });
        // As many lines as in an equal neighbour, such as a number in its circle, need no other size.
        const count = sumOf(sized.map((line) => lineCount(line, box.w - l - r)));
        const isLikeModel = box.w >= info.w && box.h >= info.h && count <= layout.lines.length;
        return isLikeModel || LEEWAY * heightOf(sized, box.w - l - r) <= box.h - t - b;
      });
    const by = largestFit([1, ...SMALLER], isHeld);
    if (by === 1 || !isHeld(by)) return [];
    return alike.map(({ address: { el, group } }) => ({
      op: "setFont",
      target: { slide, el },
      ...(group && { group }),
      font: { fontSizePt: Math.floor((by * largest) / ptToPx(1, page.scale)) },
      keepsSteps: true,
    }));
  });
}

/**
 * Ops that make corresponding texts smaller together, until each is on one line again. Where their boxes have room for
 * more lines, or the letters would become too small, only words stay whole.
 */
export function onOneLine(texts: readonly EntryText[], page: RenderSlide, slide: unknown): OpRecord[] {
  const nodes = nodeIndex(page);
  return [...groupBy(texts, ({ role }) => role).values()].flatMap((alike) => {
    const measured = alike.flatMap(({ info, lines, box }) => {
      const layout = layoutOf(nodes.get(info.id));
      const [letter] = layout ? wordsOf(layout) : [];
      if (!layout || !letter) return [];
      const own = unwrappedLines(layout.lines);
      const widths = lines
        ? lines.map((line) => widthOf(line, letter.fontSizePx, letter.bold))
        : own.map((runs) => sumOf(runs.map(({ widthPx }) => widthPx)));
      const room = box.w - layout.insets.l - layout.insets.r;
      const written = lines ?? own.map((runs) => runs.map(({ text }) => text).join(""));
      const words = written.flatMap((line) => line.match(WORD) ?? []);
      const sizes = new Set(wordsOf(layout).map(({ fontSizePx }) => Math.round(fontSizePx)));
      const sized = written.map((text) => ({ text, size: letter.fontSizePx, isBold: letter.bold === true }));
      const height = box.h - layout.insets.t - layout.insets.b;
      return {
        px: letter.fontSizePx,
        mayWrap:
          LEEWAY * heightOf(sized, room) <= height &&
          written.every((line, at) => !LABEL.test(line.trim()) || (widths[at] ?? 0) <= room),
        isPlain: sizes.size === 1 && own.length === layout.lines.length,
        by: room / maxOf(widths, 1),
        byWord:
          room /
          maxOf(
            words.map((word) => widthOf(word, letter.fontSizePx, letter.bold)),
            1,
          ),
      };
    });
    const [first] = measured;
    const byLine = minOf(
      measured.map((text) => text.by),
      1,
    );
    const byWord = minOf(
      measured.map((text) => text.byWord),
      1,
    );
    // Smaller letters are worse than a second line for which there is room.
    const by = byLine >= SMALLEST && !measured.every(({ mayWrap }) => mayWrap) ? byLine : byWord;
    const isOneSize = measured.every(({ px, isPlain }) => isPlain && px === first?.px);
    if (!first || !isOneSize || by >= 1 || by < SMALLEST_WORD) return [];
    const fontSizePt = Math.floor((by * first.px) / ptToPx(1, page.scale));
    return alike.map(({ address: { el, group } }) => ({
      op: "setFont",
      target: { slide, el },
      ...(group && { group }),
      font: { fontSizePt },
    }));
  });
}
