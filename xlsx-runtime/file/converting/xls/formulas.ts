/** Converts the formulas of names, rules and controls from tokens to text. */
import { columnLabel } from "../../../../shared/workbook/index.ts";
import { storedFormula } from "../../../formulas/index.ts";
import { BY_NAME, FUNCTIONS } from "./functions.ts";
import { Fields } from "./records.ts";

/** Resolves the indexes of sheets and names in tokens. */
export interface FormulaNames {
  /** The sheets of an entry, including the "!" after them. Undefined for other workbooks. */
  readonly sheetsOf: (entry: number) => string | undefined;
  readonly nameAt: (index: number) => string | undefined;
}

export interface FormulaBase {
  readonly row: number;
  readonly column: number;
}

class UnknownToken extends Error {}

const OPERATORS = ["+", "-", "*", "/", "^", "&", "<", "<=", "=", ">=", ">", "<>", " ", ",", ":"];
const FIRST_OPERATOR = 0x03;
export const ERRORS: ReadonlyMap<number, string> = new Map([
  [0x00, "#NULL!"],
  [0x07, "#DIV/0!"],
  [0x0f, "#VALUE!"],
  [0x17, "#REF!"],
  [0x1d, "#NAME?"],
  [0x24, "#NUM!"],
  [0x2a, "#N/A"],
]);

const ROW_RELATIVE = 0x8000;
const COLUMN_RELATIVE = 0x4000;
const ROWS = 0x10000;
const COLUMNS = 0x100;

function place(row: number, column: number, from: FormulaBase | undefined): string {
  const [isRowFree, isColumnFree] = [(column & ROW_RELATIVE) !== 0, (column & COLUMN_RELATIVE) !== 0];
  // Rules store references as distances. Beyond the end of the sheet, they continue at its beginning.
  const at = from && isRowFree ? (from.row + row) % ROWS : row;
  const across = (column & 0xff) + (from && isColumnFree ? from.column : 0);
  return `${isColumnFree ? "" : "$"}${columnLabel(across % COLUMNS)}${isRowFree ? "" : "$"}${at + 1}`;
}

function readCell(tokens: Fields, from?: FormulaBase): string {
  const row = tokens.u16();
  return place(row, tokens.u16(), from);
}

function readArea(tokens: Fields, from?: FormulaBase): string {
  const [top, bottom, left, right] = [tokens.u16(), tokens.u16(), tokens.u16(), tokens.u16()];
  const [first, last] = [place(top, left, from), place(bottom, right, from)];
  if (top === 0 && bottom === ROWS - 1) return `${first.replace(/\$?\d+$/, "")}:${last.replace(/\$?\d+$/, "")}`;
  if ((left & 0xff) === 0 && (right & 0xff) === COLUMNS - 1)
    return `${first.replace(/^\$?[A-Z]+/, "")}:${last.replace(/^\$?[A-Z]+/, "")}`;
  return `${first}:${last}`;
}

function readAttribute(tokens: Fields, stack: string[]): string | undefined {
  const [kind, data] = [tokens.u8(), tokens.u16()];
  // The token for a choice contains the distances of its parts, which are skipped.
  if (kind & 0x04) tokens.skip((data + 1) * 2);
  return kind & 0x10 ? `SUM(${stack.pop()})` : undefined;
}

function call(stack: string[], id: number, count: number | undefined): string {
  const known = FUNCTIONS.get(id);
  const taken = stack.splice(Math.max(0, stack.length - (count ?? known?.count ?? 0)));
  const name = id === BY_NAME ? taken.shift()?.replace(/^_xlfn\./, "") : known?.name;
  if (!name) throw new UnknownToken();
  return `${name}(${taken.join(",")})`;
}

function inSheets(tokens: Fields, names: FormulaNames, read: (tokens: Fields) => string): string {
  const sheets = names.sheetsOf(tokens.u16());
  if (sheets === undefined) throw new UnknownToken();
  return sheets + read(tokens);
}

const broken = (size: number) => (tokens: Fields) => {
  tokens.skip(size);
  return "#REF!";
};

/** Combines a token with those before it. Undefined for tokens that only affect the calculation. */
function readToken(
  tokens: Fields,
  stack: string[],
  names: FormulaNames,
  from: FormulaBase | undefined,
): string | undefined {
  const code = tokens.u8();
  // Operands have three classes with the same format.
  const token = code >= 0x40 ? (code & 0x1f) | 0x20 : code;
  const operator = OPERATORS[token - FIRST_OPERATOR];
  if (operator !== undefined) {
    const right = stack.pop();
    return `${stack.pop()}${operator}${right}`;
  }
  switch (token) {
    case 0x12:
      return `+${stack.pop()}`;
    case 0x13:
      return `-${stack.pop()}`;
    case 0x14:
      return `${stack.pop()}%`;
    case 0x15:
      return `(${stack.pop()})`;
    case 0x16:
      return "";
    case 0x17:
      return `"${tokens.shortText().replaceAll('"', '""')}"`;
    case 0x19:
      return readAttribute(tokens, stack);
    case 0x1c:
      return ERRORS.get(tokens.u8()) ?? "#N/A";
    case 0x1d:
      return tokens.u8() ? "TRUE" : "FALSE";
    case 0x1e:
      return String(tokens.u16());
    case 0x1f:
      return String(tokens.f64());
    case 0x21:
      return call(stack, tokens.u16(), undefined);
    case 0x22: {
      const count = tokens.u8() & 0x7f;
      return call(stack, tokens.u16() & 0x7fff, count);
    }
    case 0x23: {
      const name = names.nameAt(tokens.u16());
      tokens.skip(2);
      if (!name) throw new UnknownToken();
      return name;
    }
    case 0x24:
      return readCell(tokens);
    case 0x25:
      return readArea(tokens);
    case 0x26:
    case 0x27:
    case 0x28:
      tokens.skip(6);
      return undefined;
    case 0x29:
      tokens.skip(2);
      return undefined;
    case 0x2a:
      return broken(4)(tokens);
    case 0x2b:
      return broken(8)(tokens);
    case 0x2c:
      return readCell(tokens, from);
    case 0x2d:
      return readArea(tokens, from);
    case 0x3a:
      return inSheets(tokens, names, readCell);
    case 0x3b:
      return inSheets(tokens, names, readArea);
    case 0x3c:
      return inSheets(tokens, names, broken(4));
    case 0x3d:
      return inSheets(tokens, names, broken(8));
    default:
      throw new UnknownToken();
  }
}

/** The formula without "=". Undefined if it refers to another workbook, or has tokens that are only valid in cells. */
export function formulaText(bytes: Uint8Array, names: FormulaNames, from?: FormulaBase): string | undefined {
  const tokens = new Fields(bytes);
  const stack: string[] = [];
  try {
    while (tokens.left > 0) {
      const text = readToken(tokens, stack, names, from);
      if (text !== undefined) stack.push(text);
    }
  } catch (error) {
    if (error instanceof UnknownToken || error instanceof RangeError) return undefined;
    throw error;
  }
  const [text] = stack;
  return stack.length === 1 && text !== undefined ? storedFormula(text) : undefined;
}
