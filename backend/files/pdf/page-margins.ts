/**
 * Finds the headers and footers of a page by comparing it with the pages beside it. They are no part of its text:
 * directly below a table, a page number would look like the last row.
 */
import { cellsOf, hasCells, type Line, linesOf } from "./lines.ts";
import { NEAR } from "./rules.ts";
import type { Run } from "./runs.ts";
import { MARGIN_SHARE } from "./small-pictures.ts";

/** The lines at the top and at the bottom of a page, each beginning with the outermost one. */
export interface Edges {
  readonly top: readonly Line[];
  readonly bottom: readonly Line[];
}

/** The lowest baseline of a page's header, and the highest one of its footer. */
export interface Margins {
  readonly header: number;
  readonly footer: number;
}

/** A page near the one to examine. `distance` is the number of pages from that one to it. */
export interface Neighbour {
  readonly edges: Edges;
  readonly distance: number;
}

/** `top` and `bottom` are the ends of the page. */
export function edgesOf(
  runs: readonly Run[],
  { top, bottom }: { readonly top: number; readonly bottom: number },
): Edges {
  const height = MARGIN_SHARE * (bottom - top);
  return {
    top: linesOf(runs.filter(({ baseline }) => baseline < top + height)),
    bottom: linesOf(runs.filter(({ baseline }) => baseline > bottom - height)).reverse(),
  };
}

/** `isInTable` recognises texts between ruling lines, which belong to these. */
export function marginsOf(edges: Edges, neighbours: readonly Neighbour[], isInTable: (run: Run) => boolean): Margins {
  const repeated = (side: keyof Edges): readonly Repeated[] => {
    const lines = edges[side].map((line) => {
      const others = neighbours.flatMap((one) => one.edges[side].map((other) => ({ other, distance: one.distance })));
      const kinds = others.map(({ other, distance }) => repetitionOf(line, other, distance));
      const isCounting = kinds.includes("counting");
      return { line, isCounting, isRepeated: (isCounting || kinds.includes("same")) && !line.runs.some(isInTable) };
    });
    const end = lines.findIndex(({ isRepeated }) => !isRepeated);
    return end < 0 ? lines : lines.slice(0, end);
  };
  const [top, bottom] = [repeated("top"), repeated("bottom")];
  // Pages also repeat titles and the headings of columns at their top, and some tables their sums at the bottom. Only a
  // page number shows for certain that all lines up to it are a header.
  const header = top.slice(0, countedLines(top));
  const counted = countedLines(bottom);
  const row = bottom.findIndex(({ line }, at) => at >= counted && hasCells(line));
  const footer = bottom.slice(0, row < 0 ? bottom.length : row);
  const baselines = (lines: readonly Repeated[]) =>
    lines.flatMap(({ line }) => line.runs.map(({ baseline }) => baseline));
  return { header: Math.max(...baselines(header)), footer: Math.min(...baselines(footer)) };
}

interface Repeated {
  readonly line: Line;
  /** Whether a number in the line counts the pages. */
  readonly isCounting: boolean;
}

/** The number of lines up to the innermost page number. */
function countedLines(lines: readonly Repeated[]): number {
  return lines.findLastIndex(({ isCounting }) => isCounting) + 1;
}

/** Whether a line is the same on another page, or only differs in the numbers that count the pages. */
function repetitionOf(line: Line, other: Line, distance: number): "counting" | "same" | undefined {
  if (Math.abs(line.baseline - other.baseline) > NEAR) return undefined;
  const [texts, others] = [textsIn(line), textsIn(other)];
  const [words, otherWords] = [texts, others].map((all) => all.map((text) => text.replace(/\d+/g, "0")).join("\n"));
  if (words !== otherWords) return undefined;
  const [numbers = [], otherNumbers = []] = [texts, others].map((all) => all.join("\n").match(/\d+/g) ?? []);
  const steps = numbers.map((number, at) => Number(otherNumbers[at]) - Number(number));
  if (!steps.every((step) => step === 0 || step === distance)) return undefined;
  return steps.includes(distance) ? "counting" : "same";
}

/** The texts of a line in an order that doesn't depend on their places, since these alternate in books. */
function textsIn(line: Line): string[] {
  return cellsOf(line.runs)
    .map((runs) => runs.map(({ text }) => text.normalize("NFKC").replace(/\s/g, "")).join(""))
    .sort((one, other) => Number(/\d/.test(one)) - Number(/\d/.test(other)) || (one < other ? -1 : 1));
}
