/** Divides a paragraph's runs into parts with the same look, and finds those that are highlighted. */
import { isVivid } from "../../../../ooxml/drawing/portable.ts";
import { sumOf } from "../../../../shared/index.ts";

const LOOKS = [
  "bold",
  "italic",
  "underline",
  "strike",
  "color",
  "fontSize",
  "fontFamily",
  "cap",
  "baseline",
  "hyperlink",
] as const;

const WORD = /[\p{L}\p{N}]/u;

export type DressedRun = { readonly text: string } & { readonly [look in (typeof LOOKS)[number]]?: unknown };

export interface Stretch {
  readonly text: string;
  readonly look: string;
  readonly srcRun: number;
  /** The number of ways in which it is highlighted. */
  readonly stress: number;
  /** Whether it is raised or lowered, like the number of a footnote or the 2 in CO₂. */
  readonly isMark: boolean;
}

/** Joins adjacent runs with the same look. White space counts as having that of the text before it. */
export function stretchesOf(runs: readonly DressedRun[]): Stretch[] {
  const stretches: Stretch[] = [];
  for (const [srcRun, run] of runs.entries()) {
    if (run.text === "") continue;
    const look = JSON.stringify(LOOKS.map((key) => run[key] || null));
    const last = stretches.at(-1);
    if (last && (last.look === look || run.text.trim() === "")) {
      stretches[stretches.length - 1] = { ...last, text: last.text + run.text };
    } else stretches.push({ text: run.text, look, srcRun, stress: stressOf(run), isMark: Boolean(run.baseline) });
  }
  return stretches;
}

/** The look at the beginning of a text. */
export function leadingLook(runs: readonly DressedRun[]): string {
  return stretchesOf(runs)[0]?.look ?? "";
}

/** The plainest look. If there are several, this is the one of the longest text. */
export function plainest(stretches: readonly Stretch[]): Stretch | undefined {
  const lengthOf = ({ look }: Stretch) =>
    sumOf(stretches.map((other) => (other.look === look ? other.text.length : 0)));
  const worded = stretches.filter(({ text }) => WORD.test(text));
  return (worded.length > 0 ? worded : [...stretches]).sort(
    (a, b) => a.stress - b.stress || lengthOf(b) - lengthOf(a),
  )[0];
}

/** Whether some words of a text are highlighted. */
export function hasStress(runs: readonly DressedRun[]): boolean {
  return new Set(stretchesOf(runs).flatMap(({ text, stress }) => (WORD.test(text) ? stress : []))).size > 1;
}

/** The highlighted parts of a text. */
export function stressedIn(runs: readonly DressedRun[]): Stretch[] {
  if (!hasStress(runs)) return [];
  const stretches = stretchesOf(runs);
  const plain = plainest(stretches)?.stress ?? 0;
  return stretches.filter(({ text, stress }) => stress > plain && text.trim());
}

function stressOf({ color, ...run }: DressedRun): number {
  const isColored = typeof color === "string" && isVivid(color);
  return [isColored, run.bold, run.italic, run.underline, run.strike].filter(Boolean).length;
}
