/** Finds the paragraphs and runs in ops, checks their fields, and replaces alternative names for spacing. */

import { isRecord, resolveStressMarks } from "../../shared/index.ts";
import type { OpRecord } from "../ops/index.ts";
import { GuidedError } from "../ops/portable.ts";

export type Fields = Record<string, unknown>;

export interface Located {
  readonly fields: Fields;
  /** The path in messages to agents, such as `ops[0].paragraphs[1]`. */
  readonly path: string;
}

const RUN_FIELDS = [
  "text",
  "bold",
  "italic",
  "underline",
  "strike",
  "fontSize",
  "fontSizePt",
  "fontFamily",
  "eaFont",
  "color",
  "baseline",
  "link",
  "stressed",
  "srcRun",
];
const EDIT_FIELDS = [
  "runs",
  "align",
  "bullet",
  "bulletChar",
  "level",
  "lineSpacingPct",
  "spaceAfterPt",
  "spaceBeforePt",
  "srcPara",
];
const NEW_ELEMENT_FIELDS = [
  "runs",
  "align",
  "bullet",
  "level",
  "lineHeight",
  "lineExact",
  "spaceBefore",
  "spaceAfter",
  "spaceBeforePct",
  "spaceAfterPct",
  "rtl",
  "marL",
  "indent",
];

/** The names of spacings in ops that edit and in those that create. Their units are the same. */
const SPACING_ALIASES = [
  ["lineSpacingPct", "lineHeight"],
  ["spaceBeforePt", "spaceBefore"],
  ["spaceAfterPt", "spaceAfter"],
] as const;

const LIKELY_MEANT = new Map([
  ["size", "fontSize"],
  ["fontSizePx", "fontSize (font sizes are px now)"],
  ["weight", "bold"],
  ["font", "fontFamily"],
  ["textColor", "color"],
  ["href", "link"],
]);

export const LITERAL_NEWLINE_NOTICE = "已将文本中的字面 \\n 转换为真实换行。";

/** Replaces escaped line breaks by real ones, since models often escape them twice. */
export function withRealLineBreaks(text: string): string {
  return text.replaceAll("\\n", "\n");
}

function createsElement({ op }: OpRecord): boolean {
  return op === "addElement" || op === "addTable";
}

/** The records in a value that are nested in `depth` lists. */
function recordsIn(value: unknown, path: string, depth: number): Located[] {
  if (depth === 0) return isRecord(value) ? [{ fields: value, path }] : [];
  return Array.isArray(value) ? value.flatMap((item, at) => recordsIn(item, `${path}[${at}]`, depth - 1)) : [];
}

function paragraphsOf(op: OpRecord, path: string): Located[] {
  const inCells = op.op === "addTable" ? recordsIn(op.cells, `${path}.cells`, 3) : [];
  return [...recordsIn(op.paragraphs, `${path}.paragraphs`, 1), ...inCells];
}

function runsOfParagraph({ fields, path }: Located): Located[] {
  return recordsIn(fields.runs, `${path}.runs`, 1);
}

export function runsOf(op: OpRecord, path: string): Located[] {
  return paragraphsOf(op, path).flatMap(runsOfParagraph);
}

/** Replaces the marks for highlighted text in an op. Returns whether there were any. */
export function resolveMarks(op: OpRecord): boolean {
  const paragraphs = paragraphsOf(op, "").map(({ fields }) => fields);
  if (op.op !== "setText") return resolveStressMarks(paragraphs, "new");
  const isOnNewPage = isRecord(op.target) && String(op.target.el).startsWith("@");
  return resolveStressMarks(paragraphs, isOnNewPage ? "placed" : "rewritten");
}

/** Replaces alternative names for spacing in an op. */
export function resolveSpacingAliases(op: OpRecord): void {
  for (const { fields } of paragraphsOf(op, "")) {
    for (const [edit, create] of SPACING_ALIASES) {
      if (edit in fields && create in fields && fields[edit] !== fields[create]) {
        throw new GuidedError(`Conflicting paragraph fields ${edit} and ${create}; provide ${edit} only.`);
      }
      const [from, to] = createsElement(op) ? [edit, create] : [create, edit];
      if (!(from in fields)) continue;
      fields[to] = fields[from];
      delete fields[from];
    }
  }
}

/** Lists the fields that the engine would ignore silently. The ops have been repaired before. */
export function ignoredOpFields(ops: readonly OpRecord[]): string[] {
  return ops.flatMap((op, index) => {
    const forEdit = op.op === "setTableCell" ? [...EDIT_FIELDS, ...NEW_ELEMENT_FIELDS] : EDIT_FIELDS;
    return paragraphsOf(op, `ops[${index}]`).flatMap((paragraph) => [
      ...unknownFields(paragraph, createsElement(op) ? NEW_ELEMENT_FIELDS : forEdit),
      ...runsOfParagraph(paragraph).flatMap((run) => unknownFields(run, RUN_FIELDS)),
    ]);
  });
}

function unknownFields({ fields, path }: Located, known: readonly string[]): string[] {
  return Object.keys(fields)
    .filter((key) => !known.includes(key))
    .map((key) => {
      const meant = LIKELY_MEANT.get(key);
      return `${path}.${key} is not a field here and was ignored${meant ? ` — did you mean ${meant}?` : ""}`;
    });
}
