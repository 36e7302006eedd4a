/** The strip's rows: the slides, under the headings of their sections. */
import type { RenderSlide, SectionInfo } from "../../../pptx-runtime/contract/index.ts";
import type { Drop } from "../whole-slides/index.ts";

interface SlideRow {
  readonly kind: "slide";
  readonly key: string;
  readonly index: number;
  readonly slide: RenderSlide;
  readonly sectionId: string | undefined;
}

interface SectionRow {
  readonly kind: "section";
  readonly key: string;
  readonly section: SectionInfo;
  readonly start: number;
  readonly end: number;
  readonly isCollapsed: boolean;
}

export type Row = SlideRow | SectionRow;

/**
 * The rows of the strip. Slides and sections arrive separately, but each slide has exactly one row even while they
 * disagree.
 */
export function rowsOf(
  slides: readonly RenderSlide[],
  sections: readonly SectionInfo[],
  collapsedIds: readonly string[],
): Row[] {
  const slideRows = (start: number, end: number, sectionId?: string) =>
    slides.slice(start, end).map((slide, offset): Row => {
      const index = start + offset;
      return { kind: "slide", key: slide.slideId ?? String(index), index, slide, sectionId };
    });
  const blocks: Row[][] = [];
  let end = slides.length;
  for (const section of sections.toReversed()) {
    const start = Math.min(end, ...section.slideIndices);
    const isCollapsed = collapsedIds.includes(section.id);
    const heading: Row = { kind: "section", key: section.id, section, start, end, isCollapsed };
    blocks.unshift([heading, ...(isCollapsed ? [] : slideRows(start, end, section.id))]);
    end = start;
  }
  return [...slideRows(0, end), ...blocks.flat()];
}

/**
 * The new place of slides that are dropped in front of the row at `gap`. They join the section of the row above, if
 * there is one.
 */
export function dropAt(rows: readonly Row[], gap: number): Drop {
  const [above, below] = [rows[gap - 1], rows[gap]];
  if (!above) return { before: 0, sectionId: below?.kind === "section" ? below.section.id : undefined };
  if (above.kind === "slide") return { before: above.index + 1, sectionId: above.sectionId };
  return { before: above.isCollapsed ? above.end : above.start, sectionId: above.section.id };
}
