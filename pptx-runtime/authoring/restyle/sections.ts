import { GuidedError } from "../../ops/index.ts";

/** A range of page numbers from 1, which includes both ends. */
interface SectionRange {
  readonly name: string;
  readonly fromPage: number;
  readonly toPage: number;
}

/** Converts ranges of pages to sections. Pages outside all ranges belong to no section. */
export function sectionsFromPageRanges(
  pageCount: number,
  ranges: readonly SectionRange[],
): { name: string; slideIndices: number[] }[] {
  return ranges.map(({ name, fromPage, toPage }, place) => {
    if (fromPage < 1 || toPage < fromPage || toPage > pageCount) {
      throw new GuidedError(`section "${name}" must use pages within P1–P${pageCount}.`);
    }
    if (ranges.slice(0, place).some((earlier) => earlier.fromPage <= toPage && fromPage <= earlier.toPage)) {
      throw new GuidedError("section page ranges must not overlap.");
    }
    return { name, slideIndices: Array.from({ length: toPage - fromPage + 1 }, (_, offset) => fromPage - 1 + offset) };
  });
}
