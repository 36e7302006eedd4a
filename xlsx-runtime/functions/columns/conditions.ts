/** Parses the criteria of SUMIFS and similar functions, such as "x", ">=5", "<>" or "ab*". */
import { ValueObjectFactory } from "@univerjs/engine-formula";
import { compareNumbers } from "../../numbers/index.ts";
import { MEETS, splitCriterion } from "../comparisons.ts";
import { WILDCARD, wildcards } from "../wildcards.ts";
import { type ColumnCells, type Condition, numberInText } from "./column-cells.ts";
import { BLANK, ERROR, NUMBER, TEXT, TRUTH } from "./kinds.ts";
import type { Rows } from "./rows.ts";

type IsMet = (order: number) => boolean;

/** The condition for a column. Undefined for criteria that are left to the engine. */
export function conditionOn(cells: ColumnCells, criterion: string): Condition | undefined {
  const known = cells.conditions.get(criterion);
  if (known) return known;
  const [operator, content] = splitCriterion(criterion);
  const isMet = /^[<>]=?$/.test(operator) ? MEETS[operator] : undefined;
  const equal = isMet ? undefined : equalTo(cells, content);
  const condition = isMet
    ? comparedWith(cells, content, isMet)
    : operator === "<>" && equal
      ? { isMet: (row: number) => !equal.isMet(row) }
      : equal;
  if (condition) cells.conditions.set(criterion, condition);
  return condition;
}

/** A comparison such as ">=5". Numbers are only compared with numbers, and texts with texts. */
function comparedWith(cells: ColumnCells, content: string, isMet: IsMet): Condition | undefined {
  const number = numberInText(content);
  if (number !== undefined)
    return { isMet: (row) => cells.kindAt(row) === NUMBER && isMet(compareNumbers(cells.numberAt(row), number)) };
  const wanted = ValueObjectFactory.create(content);
  if (wanted.isBoolean() || wanted.isError() || content === "" || WILDCARD.test(content)) return undefined;
  const orderAt = cells.orderAgainst(content);
  return { isMet: (row) => cells.kindAt(row) === TEXT && cells.textAt(row) !== "" && isMet(orderAt(row)) };
}

function equalTo(cells: ColumnCells, content: string): Condition | undefined {
  const kindAt = (row: number) => cells.kindAt(row);
  if (content === "")
    return { isMet: (row) => kindAt(row) === BLANK || (kindAt(row) === TEXT && cells.textAt(row) === "") };
  const number = numberInText(content);
  if (number !== undefined) {
    const [numbers, texts] = [cells.rowsOfNumber(number), cells.rowsOfNumberInText(number)];
    if (texts.length > 0) return among(numbers.length > 0 ? inOrder([...numbers, ...texts]) : texts);
    return {
      rows: numbers,
      isMet: (row) => kindAt(row) === NUMBER && compareNumbers(cells.numberAt(row), number) === 0,
    };
  }
  const wanted = ValueObjectFactory.create(content);
  if (wanted.isBoolean()) {
    const truth = Number(wanted.getValue());
    return { isMet: (row) => kindAt(row) === TRUTH && cells.numberAt(row) === truth };
  }
  // Errors can be counted, also by a criterion that is one itself.
  if (wanted.isError()) return { isMet: (row) => kindAt(row) === ERROR && cells.textAt(row) === content.toLowerCase() };
  if (WILDCARD.test(content)) {
    const search = wildcards(content, { isWhole: true });
    return among(cells.rowsOfTexts((text) => search(text) >= 0));
  }
  const place = cells.placeOfText(content);
  return {
    rows: cells.rowsOfText(content),
    isMet: (row) => kindAt(row) === TEXT && cells.numberAt(row) === place,
  };
}

const inOrder = (rows: number[]): Rows => rows.sort((a, b) => a - b);

function among(rows: Rows): Condition {
  const members = new Set(rows);
  return { rows, isMet: (row) => members.has(row) };
}
