/** Rewrites structured references, such as Sales[Amount], after their table or its columns have changed. */
import { escapeRegExp } from "../../shared/index.ts";
import { rewriteCode, splitFormulaText } from "./segments.ts";
import { BROKEN_REFERENCE } from "./tokens.ts";

const NAME_AT_END = /[\p{L}\p{N}_.\\]*$/u;
const INNERMOST = /\[(@?)((?:'.|[^[\]'])+)\]/g;

/** Converts references such as Sales[@Net] to the form for files. */
export function spellOutThisRow(formula: string): string {
  if (!formula.includes("[@")) return formula;
  return splitFormulaText(formula)
    .map((segment) => {
      if (!segment.startsWith("[@")) return segment;
      const columns = segment.slice(2, -1);
      return columns ? `[[#This Row],${columns.startsWith("[") ? columns : `[${columns}]`}]` : "[#This Row]";
    })
    .join("");
}

const THIS_ROW = /^\[\[#this row\](?:,\s*(\[.*\]))?\]$|^\[#this row\]$/isu;
/** Matches names without special characters. Other names need their own brackets after "@". */
const LONE_PLAIN_COLUMN = /^\[([\p{L}\p{N}_]+)\]$/u;

/** Converts references to the form for people: Sales[@Net], or [@Net] within the table `own`. */
export function shortenThisRow(formula: string, own: string | undefined): string {
  if (!formula.includes("[")) return formula;
  return splitFormulaText(formula).reduce((result, segment) => {
    const match = THIS_ROW.exec(segment);
    if (!match && !segment.startsWith("[@")) return result + segment;
    const name = own && NAME_AT_END.exec(result)?.[0];
    const before = name && name.toLowerCase() === own.toLowerCase() ? result.slice(0, -name.length) : result;
    if (!match) return before + segment;
    const columns = match[1] ?? "";
    return `${before}[@${LONE_PLAIN_COLUMN.exec(columns)?.[1] ?? columns}]`;
  }, "");
}

/** Adds the table's name to references that omit it. */
export function qualifyTableReferences(formula: string, table: string): string {
  return splitFormulaText(formula).reduce(
    (result, segment) => result + (segment.startsWith("[") && !NAME_AT_END.exec(result)?.[0] ? table : "") + segment,
    "",
  );
}

/**
 * Matches a column without the name of its table. The brackets of another workbook, as in "[1]Data!A1", are excluded.
 */
const LONE_COLUMN = /(?<![\p{L}\p{N}_.\]])\[((?:'.|[^[\]'])+)\](?![\p{L}\p{N}_!'])/gu;

/** Matches a column without its own brackets, which some programs omit. */
const BARE_COLUMN = /(?<=^\[\[#This Row\],)[^[\]]+(?=\]$)/i;

/**
 * Adds the table's name to all references that omit it, including those to a single column, as in SUM([Net]) and
 * [[#This Row],Net].
 */
export function nameOwnTable(formula: string, table: string, columns: readonly string[]): string {
  const own = new Set(columns.map((column) => column.toLowerCase()));
  const isOwn = (written: string) => own.has(written.replace(/'(.)/g, "$1").toLowerCase());
  const named = rewriteCode(formula, (code) =>
    code.replace(LONE_COLUMN, (found, column: string) => (isOwn(column) ? table + found : found)),
  );
  const bracketed = splitFormulaText(named).map((segment) => segment.replace(BARE_COLUMN, "[$&]"));
  return qualifyTableReferences(bracketed.join(""), table);
}

const escapedColumn = (name: string) => name.replace(/['#@[\]]/g, "'$&");

/** The reference to all records of a column. */
export const tableColumnReference = (table: string, column: string) => `${table}[${escapedColumn(column)}]`;

/**
 * Renames columns in references. `columns` has the new names by the old ones in lower case, and null for removed
 * columns. The references must include the name of the table.
 */
export function renameTableColumns(
  formula: string,
  table: string,
  columns: ReadonlyMap<string, string | null>,
): string {
  if (!formula.includes("[")) return formula;
  let result = "";
  for (const segment of splitFormulaText(formula)) {
    const name = segment.startsWith("[") ? (NAME_AT_END.exec(result)?.[0] ?? "") : "";
    if (name.toLowerCase() !== table.toLowerCase()) {
      result += segment;
      continue;
    }
    let isBroken = false;
    const renamed = segment.replace(INNERMOST, (whole, at: string, written: string) => {
      const to = written.startsWith("#") ? undefined : columns.get(written.replace(/'(.)/g, "$1").toLowerCase());
      isBroken ||= to === null;
      if (!to) return whole;
      const escaped = escapedColumn(to);
      return at && /[^\p{L}\p{N}_]/u.test(to) ? `[@[${escaped}]]` : `[${at}${escaped}]`;
    });
    result = isBroken ? result.slice(0, result.length - name.length) + BROKEN_REFERENCE : result + renamed;
  }
  return result;
}

/** Renames a table in references. Without a new name, the references become invalid. */
export function renameTable(formula: string, from: string, to: string | undefined): string {
  if (!formula.toLowerCase().includes(from.toLowerCase())) return formula;
  const name = new RegExp(
    String.raw`'(?:[^']|'')*'|(?<![\p{L}\p{N}_.!])${escapeRegExp(from)}(?![\p{L}\p{N}_.!(])`,
    "giu",
  );
  const renamed = rewriteCode(formula, (code) =>
    code.replace(name, (found) => (found.startsWith("'") ? found : (to ?? BROKEN_REFERENCE))),
  );
  return renamed.replace(/#REF!\[(?:'.|[^[\]']|\[(?:'.|[^[\]'])*\])*\]/g, BROKEN_REFERENCE);
}

export function renameTables(formula: string, names: ReadonlyMap<string, string>): string {
  return [...names].reduce((text, [from, to]) => renameTable(text, from, to), formula);
}
