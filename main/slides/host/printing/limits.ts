const MAX_PAGES = 1000;
const MAX_RATIO = 10;

/** Throws if the slides can't be printed. `ratio` is a slide's width divided by its height. */
export function assertPrintable(pageCount: number, ratio: number): void {
  if (!(ratio > 0 && ratio <= MAX_RATIO) || pageCount < 1 || pageCount > MAX_PAGES)
    throw new Error("PRINT_JOB_INVALID");
}
