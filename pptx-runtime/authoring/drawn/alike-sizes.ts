/** Keeps the texts of equal cards in one size when these are drawn one after the other. */
import { compact, maxOf, roundTo } from "../../../shared/index.ts";
import { collectNodeInfos, hasText, layoutOf, nodeIndex, wordsOf } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import type { BuiltCard } from "./like-cards.ts";
import { isSameColor } from "./peer-looks.ts";
import { boxOf, paragraphsOf, runsOf } from "./sent-texts.ts";

/** In px: smaller differences can't be seen. */
const SAME_PX = 1;

/** Ops that make the texts of a page's equal cards as small as a new one needs its own. */
export function peersInSizeOf({ op: card, strips }: BuiltCard, page: RenderSlide): OpRecord[] {
  const nodes = nodeIndex(page);
  return [card, ...strips].flatMap((part) => {
    const box = boxOf(part);
    const size = largest(
      paragraphsOf(part)
        .flatMap(runsOf)
        .map(({ fontSize }) => Number(fontSize) || 0),
    );
    if (!box || size === 0) return [];
    return collectNodeInfos(page).flatMap((info) => {
      const words = layoutOf(nodes.get(info.id));
      const isEqual = Math.abs(info.w - box.w) <= SAME_PX && Math.abs(info.h - box.h) <= SAME_PX;
      const isPeer = isEqual && !info.locked && hasText(info) && isSameColor(info.fill, part.fill);
      if (!isPeer || !words || largest(wordsOf(words).map(({ fontSizePx }) => fontSizePx)) <= size + SAME_PX) return [];
      const font = { fontSizePt: roundTo(size / ptToPx(1, page.scale), 1) };
      return { op: "setFont", target: compact({ el: info.id, group: info.groupId }), font, keepsSteps: true };
    });
  });
}

function largest(sizes: readonly number[]): number {
  return maxOf(sizes, 0);
}
