import { PAGE_MARGINS, type PrintPlacement, type WorkbookExportPdfRequest } from "../../../../shared/workbook/index.ts";
import type { PageSetup } from "../../journal/index.ts";

type PdfPage = Pick<WorkbookExportPdfRequest, "landscape" | "pageSize" | "margins">;

/** The paper sizes by their numbers in files, with width and height in inches. */
const PAPERS: Readonly<Record<number, readonly [pageSize: PdfPage["pageSize"], width: number, height: number]>> = {
  1: ["Letter", 8.5, 11],
  3: ["Tabloid", 11, 17],
  5: ["Legal", 8.5, 14],
  8: ["A3", 11.69, 16.54],
  9: ["A4", 8.27, 11.69],
  11: ["A5", 5.83, 8.27],
  13: [{ width: 7.17, height: 10.12 }, 7.17, 10.12],
};
const A4 = ["A4", 8.27, 11.69] as const;

const PIXELS_PER_INCH = 96;

/** The sizes of the printed column letters and row numbers. */
export const HEADINGS = { width: 40, height: 20 } as const;

export interface Paper extends PdfPage {
  /** The width between the margins, in pixels. */
  readonly width: number;
  readonly height: number;
}

export function paperOf(
  { paperSize = 9, orientation, margins }: PageSetup,
  /** The margins in the file, which may not be among those that can be selected here. */
  stored?: PrintPlacement["margins"],
): Paper {
  const [pageSize, short, long] = PAPERS[paperSize] ?? A4;
  const landscape = orientation === "landscape";
  const [across, down] = landscape ? [long, short] : [short, long];
  const { top, bottom, left, right } = margins ? PAGE_MARGINS[margins] : (stored ?? PAGE_MARGINS.normal);
  return {
    landscape,
    pageSize,
    margins: { top, bottom, left, right },
    width: (across - left - right) * PIXELS_PER_INCH,
    height: (down - top - bottom) * PIXELS_PER_INCH,
  };
}

/** The scale at which a sheet of this size fits the wanted number of pages. A count of zero sets no limit. */
export function scaleFor(
  setup: PageSetup,
  paper: Paper,
  size: { readonly width: number; readonly height: number },
): number {
  if (!setup.fitToPage) return (setup.scale ?? 100) / 100;
  const { fitToWidth = 1, fitToHeight = 1 } = setup;
  const across = fitToWidth > 0 ? (paper.width * fitToWidth) / size.width : 1;
  const down = fitToHeight > 0 ? (paper.height * fitToHeight) / size.height : 1;
  return Math.min(1, across, down);
}

/**
 * Distributes rows or columns over pages. A page ends when it is full, or at a manual break. `repeatedBefore` gives the
 * size of the titles that are repeated on a page.
 */
export function splitIntoPages(
  sizes: readonly number[],
  room: number,
  breaks: readonly number[],
  repeatedBefore: (first: number) => number = () => 0,
): [first: number, last: number][] {
  const pages: [number, number][] = [];
  let first = 0;
  let used = repeatedBefore(0);
  sizes.forEach((size, index) => {
    if (index > first && (used + size > room || breaks.includes(index))) {
      pages.push([first, index - 1]);
      first = index;
      used = repeatedBefore(first);
    }
    used += size;
  });
  if (sizes.length > 0) pages.push([first, sizes.length - 1]);
  return pages;
}
