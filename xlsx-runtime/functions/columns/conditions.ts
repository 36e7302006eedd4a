/** Parses the criteria of SUMIFS and similar functions, such as "x", ">=5", "<>" or "ab*". */
import { ValueObjectFactory } from "@univerjs/engine-formula";
import { compareNumbers } from "../../numbers/index.ts";
import { MEETS } from "../comparisons.ts";
import { wildcards } from "../wildcards.ts";
import { type ColumnCells, type Condition, numberInText } from "./column-cells.ts";
import { BLANK, ERROR, NUMBER, TEXT, TRUTH } from "./kinds.ts";
import type { Rows } from "./rows.ts";

type IsMet = (order: number) => boolean;

/** The condition for a column. Undefined for criteria that are left to the engine. */
export function conditionOn(cells: ColumnCells, criterion: string): Condition | undefined {
  const known = cells.conditions.get(criterion);
  if (known) return known;
  const [, token = "", content = ""] = /^(<>|[<>]=?|=)?(.*)$/s.exec(criterion) ?? [];
  const isMet = /^[<>]=?$/.test(token) ? MEETS[token] : undefined;
  const equal = isMet ? undefined : equalTo(cells, content);
  const condition = isMet
    ? comparedWith(cells, content, isMet)
    : token === "<>" && equal
      ? { isMet: (row: number) => !equal.isMet(row) }
      : equal;
  if (condition) cells.conditions.set(criterion, condition);
  return condition;
}

/** A comparison such as ">=5". Numbers are only compared with numbers, and texts with texts. */
function comparedWith(cells: ColumnCells, content: string, isMet: IsMet): Condition | undefined {
  const wanted = ValueObjectFactory.create(content);
  if (wanted.isNumber()) {
    const number = Number(wanted.getValue());
    return { isMet: (row) => cells.kindAt(row) === NUMBER && isMet(compareNumbers(cells.numberAt(row), number)) };
  }
  if (!wanted.isString() || content === "" || /[*?]/.test(content)) return undefined;
  const text = content.toLowerCase();
  const orderOf = (one: string) => (one === text ? 0 : one < text ? -1 : 1);
  return {
    isMet: (row) => cells.kindAt(row) === TEXT && cells.textAt(row) !== "" && isMet(orderOf(cells.textAt(row))),
  };
}

function equalTo(cells: ColumnCells, content: string): Condition | undefined {
  const kindAt = (row: number) => cells.kindAt(row);
  if (content === "")
    return { isMet: (row) => kindAt(row) === BLANK || (kindAt(row) === TEXT && cells.textAt(row) === "") };
  const wanted = ValueObjectFactory.create(content);
  if (wanted.isBoolean()) {
    const truth = Number(wanted.getValue());
    return { isMet: (row) => kindAt(row) === TRUTH && cells.numberAt(row) === truth };
  }
  // Errors can be counted, also by a criterion that is one itself.
  if (wanted.isError()) return { isMet: (row) => kindAt(row) === ERROR && cells.textAt(row) === content.toLowerCase() };
  if (!wanted.isNumber() && !wanted.isString()) return undefined;
  if (wanted.isString() && /[*?]/.test(content)) {
    const search = wildcards(content, { isWhole: true });
    return among(cells.rowsOfTexts((text) => search(text) >= 0));
  }
  const number = wanted.isNumber() ? Number(wanted.getValue()) : numberInText(content);
  const place = wanted.isString() ? cells.placeOfText(content) : undefined;
  const numbers = number === undefined ? [] : cells.rowsOfNumber(number);
  const readAsNumber = number === undefined || wanted.isString() ? [] : cells.rowsOfNumberInText(number);
  const texts = wanted.isString() ? cells.rowsOfText(content) : readAsNumber;
  const rows = numbers.length === 0 ? texts : texts.length === 0 ? numbers : inOrder([...numbers, ...texts]);
  if (readAsNumber.length > 0) return among(rows);
  return {
    rows,
    isMet(row) {
      const kind = kindAt(row);
      if (kind === TEXT) return cells.numberAt(row) === place;
      return kind === NUMBER && number !== undefined && compareNumbers(cells.numberAt(row), number) === 0;
    },
  };
}

const inOrder = (rows: number[]): Rows => rows.sort((a, b) => a - b);

function among(rows: Rows): Condition {
  const members = new Set(rows);
  return { rows, isMet: (row) => members.has(row) };
}
