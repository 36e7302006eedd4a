/** Matches cells against the query of the find panel, and computes replacements. */
import { FindBy, type IFindMatch, type IFindQuery } from "@univerjs/find-replace";
import { isRecord } from "../../../../shared/index.ts";
import { type CellScalar, cellArea } from "../../../../shared/workbook/index.ts";
import { findWildcards } from "../../../../xlsx-runtime/functions/index.ts";
import { formattedText, shownNumber } from "../../../../xlsx-runtime/numbers/index.ts";
import { contentText, type FormattedCell, GENERAL_CHARACTERS, generalDisplayWithin } from "../../numbers/index.ts";

export type Question = Pick<IFindQuery, "findString" | "caseSensitive" | "findBy" | "matchesTheWholeCell">;

export interface PlacedCell {
  readonly row: number;
  readonly column: number;
  readonly value: CellScalar;
  /** The formula with its "=". */
  readonly formula?: string;
  /** The index of the cell's format in the file. */
  readonly styleIndex?: number | undefined;
}

interface CellPlace {
  readonly subUnitId: string;
  readonly range: {
    readonly startRow: number;
    readonly startColumn: number;
    readonly endRow: number;
    readonly endColumn: number;
  };
}

export interface CellMatch extends IFindMatch<CellPlace> {
  readonly isFormula?: boolean;
  /** The cell's text in the file. Undefined for matches in cells that only the grid has. */
  readonly matchedText?: string | null;
  readonly rawValue?: CellScalar;
  readonly styleIndex?: number | undefined;
}

/** A match in a cell of the file, whether the grid has loaded the cell or not. */
export type ExtraMatch = CellMatch & { readonly matchedText: string | null };

export function isCellMatch(match: IFindMatch): match is CellMatch {
  return isRecord(match.range) && typeof match.range.subUnitId === "string" && isRecord(match.range.range);
}

/** The displayed text of a value, in a column that is wide enough. Undefined if it is the same as the content. */
function shownText(value: CellScalar, { format = "General", date1904 }: FormattedCell): string | undefined {
  if (typeof value === "string") return formattedText(format, value);
  if (typeof value !== "number") return undefined;
  return format === "General"
    ? generalDisplayWithin(value, GENERAL_CHARACTERS)
    : shownNumber(format, value, date1904)?.trim();
}

function textOf(value: CellScalar | undefined): string | null {
  if (value === null || value === undefined) return null;
  return typeof value === "boolean" ? String(value).toUpperCase() : String(value);
}

export function buildExtraMatch(
  unitId: string,
  sheetId: string,
  { row, column, value, formula, styleIndex }: PlacedCell,
  inFormulas: boolean,
): ExtraMatch {
  const isFormula = formula !== undefined;
  return {
    provider: "sheets-find-replace-provider",
    unitId,
    isFormula,
    replaceable: isFormula ? inFormulas : value !== null,
    matchedText: isFormula && inFormulas ? formula : textOf(value),
    ...(!isFormula && { rawValue: value }),
    styleIndex,
    range: { subUnitId: sheetId, range: cellArea(row, column) },
  };
}

export function inFormulas({ findBy }: Pick<Question, "findBy">): boolean {
  return findBy === FindBy.FORMULA;
}

/**
 * Returns a function that finds the query in a text. As in formulas, * stands for any characters and ? for a single
 * one.
 */
export function finderOf({ findString, caseSensitive, matchesTheWholeCell }: Question) {
  return findWildcards(findString, { isWhole: matchesTheWholeCell, isCaseSensitive: caseSensitive });
}

type Find = ReturnType<typeof finderOf>;

interface SearchedCell extends FormattedCell {
  /** The result of the cell's formula, if it has one. */
  readonly value: CellScalar;
  readonly formula: string | undefined;
}

/**
 * Finds the query in a cell. A search in formulas looks at what the formula bar shows. A search in values also looks at
 * the displayed text, so an amount is found by "12345.6" and by "12,345.60". Only what the formula bar shows can be
 * replaced. Undefined if nothing is found.
 */
export function findInCell(
  { value, formula, ...look }: SearchedCell,
  find: Find,
  question: Pick<Question, "findBy">,
): { readonly replaceable: boolean } | undefined {
  const answers = (text: string | undefined) => Boolean(text && find(text));
  if (inFormulas(question) && formula !== undefined) return answers(formula) ? { replaceable: true } : undefined;
  if (value !== null && answers(contentText(value, look))) return { replaceable: formula === undefined };
  if (inFormulas(question)) return undefined;
  const isShare = typeof value === "number" && look.format?.includes("%");
  const isFound =
    answers(shownText(value, look)) || (isShare && answers(contentText(value, { ...look, format: "General" })));
  return isFound ? { replaceable: false } : undefined;
}

function spansIn(text: string, find: Find): readonly (readonly [start: number, end: number])[] {
  const spans: (readonly [number, number])[] = [];
  for (let from = 0; from < text.length; ) {
    const found = find(text, from);
    if (!found || found.end === found.start) break;
    spans.push([found.start, found.end]);
    from = found.end;
  }
  return spans;
}

/** The distinct parts of a text that match. */
export const matchedTexts = (text: string, find: Find) =>
  new Set(spansIn(text, find).map((span) => text.slice(...span)));

export function replacedText(text: string, find: Find, replacement: string): string {
  let from = 0;
  let replaced = "";
  for (const [start, end] of spansIn(text, find)) {
    replaced += text.slice(from, start) + replacement;
    from = end;
  }
  return replaced + text.slice(from);
}
