/** Keeps headings and figures on one line when the entries of a row become narrower. */
import { groupBy, maxOf, minOf, sumOf } from "../../../shared/index.ts";
import { layoutOf, type NodeInfo, nodeIndex, unwrappedLines, wordsOf } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { widthOf } from "../designed/type-fit.ts";

/** The smallest size that is still worth it. If a text needs a smaller one, it is better on two lines. */
const SMALLEST = 0.75;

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

/** Ops that make corresponding texts smaller together, until each is on one line again. */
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
      const sizes = new Set(wordsOf(layout).map(({ fontSizePx }) => Math.round(fontSizePx)));
      return {
        px: letter.fontSizePx,
        isPlain: sizes.size === 1 && own.length === layout.lines.length,
        by: room / maxOf(widths, 1),
      };
    });
    const [first] = measured;
    const by = minOf(
      measured.map((text) => text.by),
      1,
    );
    const isOneSize = measured.every(({ px, isPlain }) => isPlain && px === first?.px);
    if (!first || !isOneSize || by >= 1 || by < SMALLEST) return [];
    const fontSizePt = Math.floor((by * first.px) / ptToPx(1, page.scale));
    return alike.map(({ address: { el, group } }) => ({
      op: "setFont",
      target: { slide, el },
      ...(group && { group }),
      font: { fontSizePt },
    }));
  });
}
