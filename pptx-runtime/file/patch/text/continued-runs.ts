/** Which runs of a paragraph a new text continues that takes its place, as a translation does. */
import { sumOf } from "../../../../shared/index.ts";
import { chromaOf } from "../../model/index.ts";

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
/** Marks that other scripts write otherwise, where Unicode doesn't say so. */
const SAME_MARK: Readonly<Record<string, string>> = { "。": ".", "、": ",", "—": "–" };

const WORD = /[\p{L}\p{N}]/u;
const VIVID_CHROMA = 60;

export type DressedRun = { readonly text: string } & { readonly [look in (typeof LOOKS)[number]]?: unknown };

interface Stretch {
  readonly text: string;
  readonly look: string;
  readonly srcRun: number;
  /** In how many ways it is set off. */
  readonly stress: number;
}

/**
 * A lead-in keeps its looks up to the mark that ends it, such as the colon of "Costs: down by a tenth". The rest looks
 * plain, for nobody can say which of the new words were stressed, and all of them never were.
 */
export function continuedRuns(old: readonly DressedRun[], text: string): { text: string; srcRun: number }[] {
  const stretches = stretchesOf(old);
  const [lead, ...others] = stretches;
  const end = lead && others[0] ? endOfLead(lead.text, others[0].text, text) : 0;
  if (!lead || end === 0) return [{ text, srcRun: plainRun(stretches) }];
  return [
    { text: text.slice(0, end), srcRun: lead.srcRun },
    { text: text.slice(end), srcRun: plainRun(others) },
  ];
}

/** Whether some words of a text are set off from the others. */
export function hasStress(runs: readonly DressedRun[]): boolean {
  return new Set(stretchesOf(runs).flatMap(({ text, stress }) => (WORD.test(text) ? stress : []))).size > 1;
}

/** Of equally plain looks, the one that most of the text has. */
function plainRun(stretches: readonly Stretch[]): number {
  const lengthOf = ({ look }: Stretch) =>
    sumOf(stretches.map((other) => (other.look === look ? other.text.length : 0)));
  const worded = stretches.filter(({ text }) => WORD.test(text));
  const [plain] = (worded.length > 0 ? worded : [...stretches]).sort(
    (a, b) => a.stress - b.stress || lengthOf(b) - lengthOf(a),
  );
  return plain?.srcRun ?? 0;
}

function stressOf({ color, ...run }: DressedRun): number {
  const isVivid = typeof color === "string" && chromaOf(color) >= VIVID_CHROMA;
  return [isVivid, run.bold, run.italic, run.underline, run.strike].filter(Boolean).length;
}

/** Neighbours that look alike are one, and blanks look like whatever they follow. */
function stretchesOf(runs: readonly DressedRun[]): Stretch[] {
  const stretches: Stretch[] = [];
  for (const [srcRun, run] of runs.entries()) {
    if (run.text === "") continue;
    const look = JSON.stringify(LOOKS.map((key) => run[key] || null));
    const last = stretches.at(-1);
    if (last && (last.look === look || run.text.trim() === "")) {
      stretches[stretches.length - 1] = { ...last, text: last.text + run.text };
    } else stretches.push({ text: run.text, look, srcRun, stress: stressOf(run) });
  }
  return stretches;
}

/** Where the new text's lead-in ends; 0 when it has none. */
function endOfLead(lead: string, next: string, text: string): number {
  const [last = "", first = ""] = [lead.trimEnd().slice(-1), next.trimStart().charAt(0)];
  const mark = isMark(last) ? last : isMark(first) ? first : undefined;
  if (!mark) return 0;
  const at = [...text].findIndex((character, index, all) => {
    const isInNumber = /\d/.test(all[index - 1] ?? "") && /\d/.test(all[index + 1] ?? "");
    return isMark(character) && !isInNumber && asMark(character) === asMark(mark);
  });
  if (at <= 0) return 0;
  const before = [...text].slice(0, at).join("").length;
  const end = mark === last ? before + 1 : before;
  return end < text.length ? end : 0;
}

function isMark(character: string): boolean {
  return /^\p{P}$/u.test(character);
}

function asMark(character: string): string {
  return SAME_MARK[character] ?? character.normalize("NFKC");
}
