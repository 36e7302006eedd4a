import { collectNodeInfos, type NodeInfo } from "../../analysis/index.ts";
import { deckOf, rendered } from "../../analysis/testing/pages.ts";
import type { OpRecord } from "../../ops/index.ts";
import { applyOps } from "../../ops/testing/apply-ops.ts";

export const SIZE = { cx: 12192000, cy: 6858000 };

/** Applies the ops, saves the deck, and returns its pages as they are in the file. */
export async function applied(pages: readonly (readonly string[])[], ops: readonly OpRecord[]) {
  const { reopened } = await applyOps(deckOf(pages), ...ops);
  const slides = rendered(reopened);
  return { reopened, slides, infos: slides.map((slide) => collectNodeInfos(slide)) };
}

export const boxOf = ({ x, y, w, h }: NodeInfo) => [x, y, w, h];
