/**
 * Converts the stored sections, whose slides may be scattered or outdated, to consecutive ranges that include all
 * slides.
 */
import type { SectionInfo } from "./section-list.ts";

export interface SectionLayout {
  /** The slides before the first section. */
  lead: number[];
  sections: SectionInfo[];
}

export function range(start: number, end: number): number[] {
  return Array.from({ length: Math.max(0, end - start) }, (_, offset) => start + offset);
}

/**
 * Makes sections contiguous: each runs from its lowest slide to the start of the next, and is empty if that one starts
 * earlier.
 */
export function normalizeSections(stored: readonly SectionInfo[], slideCount: number): SectionLayout {
  const sections: SectionInfo[] = [];
  let end = slideCount;
  for (const section of stored.toReversed()) {
    const start = Math.min(end, ...section.slideIndices);
    sections.unshift({ ...section, slideIndices: range(start, end) });
    end = start;
  }
  return { lead: range(0, end), sections };
}
