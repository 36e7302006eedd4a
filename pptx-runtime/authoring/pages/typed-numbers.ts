/** Numbers that someone typed on each page, of the page or of its section, and that a copy would repeat. */
import { collectNodeInfos, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeOp, textNodes } from "../node-ops.ts";
import type { CopiedPage } from "./model-page.ts";
import { isAtMargin, PAGE_NUMBER, placeholderOf } from "./page-frame.ts";

const SAME_PLACE_PX = 8;

interface NumberedPage {
  readonly at: number;
  readonly number: number;
}

/** For the copy that becomes page `to`, before which the slides are as given. */
export function renumbered(
  slides: readonly RenderSlide[],
  { slideIndex, content }: CopiedPage,
  to: number,
): OpRecord[] {
  const slide = slides[slideIndex];
  if (!slide) return [];
  const nodes = nodeIndex(slide);
  const stay = textNodes(slide).filter(
    ({ id, groupId }) =>
      !placeholderOf(nodes.get(id)) && !content.some((gone) => gone.id === id || gone.id === groupId),
  );
  return stay.flatMap((info) => {
    const [, before, typed, after] = (isAtMargin(info, slide) && PAGE_NUMBER.exec(info.text.trim())) || [];
    if (!typed) return [];
    const pages = slides.flatMap((page, at) => numberAt(page, info).map((number) => ({ at, number })));
    const number = nextNumber(pages, to);
    // Between the second and the third part there is no other. A page always has its number, which may write itself.
    const isOfSection = pages.some((page) => page.number !== page.at + 1);
    const isTaken =
      isOfSection && info.y < slide.heightPx / 2 && pages.some((page) => page.at >= to && page.number === number);
    if (isTaken && !pages.some((page) => page.at < to && page.number === number))
      return nodeOp("deleteElement", to, info, {});
    const text = `${before}${String(number).padStart(typed.length, "0")}${after}`;
    return text === info.text.trim() ? [] : nodeOp("setText", to, info, { paragraphs: [{ runs: [{ text }] }] });
  });
}

function numberAt(page: RenderSlide, { x, y }: NodeInfo): number[] {
  const there = collectNodeInfos(page).filter(
    (info) => Math.abs(info.x - x) <= SAME_PLACE_PX && Math.abs(info.y - y) <= SAME_PLACE_PX,
  );
  return there.flatMap(({ text }) => Number(PAGE_NUMBER.exec(text.trim())?.[2]) || []).slice(0, 1);
}

/** A page has the next number where each has one more than that before it, and else belongs to the section it stands in. */
function nextNumber(pages: readonly NumberedPage[], to: number): number {
  const before = pages.findLast(({ at }) => at < to) ?? pages[0];
  if (!before) return to + 1;
  const steps = pages.slice(1).map(({ at, number }, index) => ({
    pages: at - (pages[index]?.at ?? 0),
    numbers: number - (pages[index]?.number ?? 0),
  }));
  if (steps.every((step) => step.numbers === step.pages)) return Math.max(1, before.number + to - before.at);
  return before.number + (steps.every(({ numbers }) => numbers === 1) ? 1 : 0);
}
