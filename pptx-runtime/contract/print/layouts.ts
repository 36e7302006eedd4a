export const PRINT_LAYOUTS = ["full", "notes", "handout2", "handout3", "handout6"] as const;
export const PRINT_ORIENTATIONS = ["portrait", "landscape"] as const;

export type PrintLayout = (typeof PRINT_LAYOUTS)[number];
export type PrintOrientation = (typeof PRINT_ORIENTATIONS)[number];

export const SLIDES_PER_PAGE: Readonly<Record<PrintLayout, number>> = {
  full: 1,
  notes: 1,
  handout2: 2,
  handout3: 3,
  handout6: 6,
};

export function printPageCount(slideCount: number, layout: PrintLayout): number {
  return Math.ceil(slideCount / SLIDES_PER_PAGE[layout]);
}
