import type { CanonicalOp, SectionInfo } from "../../../pptx-runtime/contract/index.ts";

/** Between two sections a place is ambiguous, so it names the section too. */
export interface Drop {
  /** The slide that the moved ones go in front of, or the number of slides. */
  readonly before: number;
  readonly sectionId: string | undefined;
}

export function sectionOf(sections: readonly SectionInfo[], slideIndex: number): SectionInfo | undefined {
  return sections.find(({ slideIndices }) => slideIndices.includes(slideIndex));
}

/** `order` holds each slide's old position. There are no ops when nothing would change. */
export function planMove(count: number, oldSections: readonly SectionInfo[], moved: readonly number[], drop: Drop) {
  const isMoved = new Set(moved);
  const positions = Array.from({ length: count }, (_, index) => index);
  const staying = positions.filter((index) => !isMoved.has(index));
  const start = staying.filter((index) => index < drop.before).length;
  const order = staying.toSpliced(start, 0, ...moved);

  // Those that go down move last first, those that go up first first: neither disturbs one that is still to move. One
  // that stays is left out, since a move to where a slide stands is refused, and all other edits with it.
  const moves = moved.map((from, offset) => ({ from, to: start + offset }));
  const ops = [
    ...moves.filter(({ from, to }) => from < to).reverse(),
    ...moves.filter(({ from, to }) => from > to),
  ].map(({ from, to }): CanonicalOp => ({ op: "moveSlide", target: { slide: from }, to }));

  const ownerOf = (index: number) => (isMoved.has(index) ? drop.sectionId : sectionOf(oldSections, index)?.id);
  const owners = order.map(ownerOf);
  const sections = oldSections.map((section) => ({
    ...section,
    slideIndices: positions.filter((index) => owners[index] === section.id),
  }));
  const changesSection = moved.some((index) => sectionOf(oldSections, index)?.id !== drop.sectionId);
  if (sections.length > 0 && (ops.length > 0 || changesSection)) ops.push({ op: "setSections", sections });
  return { order, sections, ops };
}
