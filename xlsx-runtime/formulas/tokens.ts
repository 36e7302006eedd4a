/** Finds references in formulas. Everything that rewrites formulas uses this tokenizer. */
import {
  type CellArea,
  columnLabel,
  columnOfLabel,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  parseArea,
} from "../../shared/workbook/index.ts";
import { rewriteCode } from "./segments.ts";

type ReferenceKind = "cell" | "column" | "row";
export const BROKEN_REFERENCE = "#REF!";

const NAME = String.raw`[\p{L}\p{N}_.]+`;
const PREFIX = String.raw`(?:'(?:[^']|'')+'|(?:\[\d+\])?${NAME}(?::${NAME})?)!`;
const COLUMN = String.raw`\$?[A-Za-z]{1,3}`;
const ROW = String.raw`\$?\d{1,7}`;
const BODY = String.raw`(?:(${COLUMN}${ROW}(?::${COLUMN}${ROW})?)|(${COLUMN}:${COLUMN})|(${ROW}:${ROW}))(?![\p{L}\p{N}_.(!\[])`;
// A cell before a colon isn't the name of a sheet: A1:Data!B2 is no span of sheets. The last alternatives match a sheet
// without a reference, which belongs to a defined name.
const TOKEN = new RegExp(
  String.raw`(?<![\p{L}\p{N}_.$#\\])(?:(?!${COLUMN}${ROW}:)(${PREFIX}))?${BODY}|(?<![\p{L}\p{N}_.$#\\])(${PREFIX})|\[[^\]]*\]`,
  "gu",
);

interface Rewriter {
  reference(prefix: string, body: string, kind: ReferenceKind, position: number): string;
  /** Called for a sheet that isn't followed by a reference, as in Data!Total. */
  lonePrefix?(prefix: string): string;
}

function scan(code: string, { reference, lonePrefix }: Rewriter): string {
  return code.replace(
    TOKEN,
    (token, prefix?: string, cell?: string, column?: string, row?: string, lone?: string, position = 0) => {
      if (lone !== undefined) return lonePrefix?.(lone) ?? token;
      const body = cell ?? column ?? row;
      // An address outside of the sheet's limits, such as ZZZ1, is a defined name.
      if (body === undefined || !isOnGrid(cornersOf(body))) return token;
      return reference(prefix ?? "", body, cell ? "cell" : column ? "column" : "row", position);
    },
  );
}

/** Replaces the references in a segment of code. `token` includes the name of the sheet. */
export function replaceReferenceTokens(
  code: string,
  replacer: (kind: ReferenceKind, token: string, position: number) => string,
): string {
  return scan(code, { reference: (prefix, body, kind, position) => replacer(kind, prefix + body, position) });
}

export function rewriteReferences(formula: string, rewriter: Rewriter): string {
  return rewriteCode(formula, (code) => scan(code, rewriter));
}

/** A corner of a reference. Whole rows have no column, and whole columns no row. */
export interface Corner {
  row: number | undefined;
  column: number | undefined;
  readonly fixedRow: boolean;
  readonly fixedColumn: boolean;
}

const CORNER = /^(?:(\$?)([A-Za-z]+))?(?:(\$?)(\d+))?$/;

export function cornersOf(body: string): Corner[] {
  return body.split(":").map((text) => {
    const [, columnMark, label, rowMark, digits] = CORNER.exec(text) ?? [];
    return {
      row: digits ? Number(digits) - 1 : undefined,
      column: label ? columnOfLabel(label) : undefined,
      fixedRow: rowMark === "$",
      fixedColumn: columnMark === "$",
    };
  });
}

function isOnGrid(corners: readonly Corner[]): boolean {
  return corners.every(
    ({ row = 0, column = 0 }) => row >= 0 && row <= FORMULA_MAX_ROW && column >= 0 && column <= FORMULA_MAX_COLUMN,
  );
}

export function cornersText(corners: readonly Corner[]): string {
  if (!isOnGrid(corners)) return BROKEN_REFERENCE;
  const text = ({ row, column, fixedRow, fixedColumn }: Corner) =>
    (column === undefined ? "" : (fixedColumn ? "$" : "") + columnLabel(column)) +
    (row === undefined ? "" : `${fixedRow ? "$" : ""}${row + 1}`);
  return corners.map(text).join(":");
}

/** Whether a word between two positions of the code is a column, as in A:C. Otherwise it can be a name. */
export function isColumn(word: string, code: string, start: number, end: number): boolean {
  return /^[A-Z]{1,3}$/i.test(word) && (code[end] === ":" || code[start - 1] === ":");
}

/** The sheet name in a prefix. It is Q's for "'Q''s'!", and the span Jan:Mar for "Jan:Mar!". */
export function qualifierOf(prefix: string): string {
  return prefix.startsWith("'") ? prefix.slice(1, -2).replaceAll("''", "'") : prefix.slice(0, -1);
}

/** The prefix for a sheet or a span of two, with quotes if necessary. */
export function sheetPrefix(...names: string[]): string {
  const isPlain = (name: string) =>
    /^[\p{L}_][\p{L}\p{N}_.]*$/u.test(name) && !/^([A-Z]{1,3}\d+|(R\d*)?(C\d*)?|TRUE|FALSE)$/i.test(name);
  return names.every(isPlain) ? `${names.join(":")}!` : `'${names.join(":").replaceAll("'", "''")}'!`;
}

/** Adds the quotes that files need around some names of sheets, as in '1月'!A1. */
export function quoteSheets(formula: string): string {
  if (!formula.includes("!")) return formula;
  const quoted = (prefix: string) =>
    /^['[]|^$/.test(prefix) ? prefix : sheetPrefix(...qualifierOf(prefix).split(":"));
  return rewriteReferences(formula, { reference: (prefix, body) => quoted(prefix) + body, lonePrefix: quoted });
}

export function sheetNameMatches(qualifier: string, sheetName: string): boolean {
  return qualifier.toLowerCase() === sheetName.toLowerCase();
}

interface FormulaReference {
  readonly qualifier: string | undefined;
  readonly area: CellArea;
  /** The reference as written, without its sheet. */
  readonly body: string;
}

/** The areas that a formula refers to. Whole rows and columns extend to the limits of the sheet. */
export function readFormulaReferences(formula: string): FormulaReference[] {
  const found: FormulaReference[] = [];
  rewriteReferences(formula, {
    reference(prefix, body) {
      const area = parseArea(body);
      if (area) found.push({ qualifier: prefix ? qualifierOf(prefix) : undefined, area, body });
      return "";
    },
  });
  return found;
}
