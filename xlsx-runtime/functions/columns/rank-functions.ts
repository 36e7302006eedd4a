/** RANK and similar functions. The numbers of a range are sorted once, and not for every formula as in the engine. */
import {
  type ArrayValueObject,
  type BaseFunction,
  BaseReferenceObject,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
  type IFunctionNames,
  NumberValueObject,
} from "@univerjs/engine-formula";
import { firstIndex } from "../../../shared/index.ts";
import { compareNumbers } from "../../numbers/index.ts";
import { corrected } from "../corrected-functions.ts";
import { isUnion } from "../values.ts";
import { type ColumnRange, columnOf } from "./column-memory.ts";
import { errorAt } from "./errors.ts";
import { ERROR, NUMBER } from "./kinds.ts";

export const RANK_FUNCTIONS = ["RANK", "RANK.EQ", "RANK.AVG"];

type Numbers = Float64Array | BaseValueObject;

function inOrder({ cells, start, end }: ColumnRange): Numbers {
  const key = `${start} ${end}`;
  const known = cells.sorted.get(key);
  if (known) return known;
  const numbers: number[] = [];
  for (let row = start; row < end; row++) {
    const kind = cells.kindAt(row);
    if (kind === ERROR) return errorAt(cells, row);
    if (kind === NUMBER) numbers.push(cells.numberAt(row));
  }
  const sorted = Float64Array.from(numbers).sort();
  cells.sorted.set(key, sorted);
  return sorted;
}

function inOrderOf(area: ArrayValueObject): Numbers {
  const numbers: number[] = [];
  let error: BaseValueObject | undefined;
  area.iterator((cell) => {
    if (cell?.isError()) error = cell;
    else if (cell?.isNumber()) numbers.push(Number(cell.getValue()));
    return error === undefined;
  });
  return error ?? Float64Array.from(numbers).sort();
}

/**
 * The sorted numbers of each column, or of each area of a union. Undefined if it isn't a range, or if a column isn't
 * indexed.
 */
function numbersIn(list: BaseValueObject | BaseReferenceObject): (Numbers | undefined)[] | undefined {
  if (!(list instanceof BaseReferenceObject)) return isUnion(list) ? list.getCubeValues().map(inOrderOf) : undefined;
  const { startColumn, endColumn } = list.getRangePosition();
  return Array.from({ length: endColumn - startColumn + 1 }, (_, at) => {
    const column = columnOf(list, at);
    return column && inOrder(column);
  });
}

/** The rank of a value. Undefined if it is left to the engine. */
function rankOf(
  name: IFunctionNames,
  wanted: BaseValueObject,
  list: BaseValueObject | BaseReferenceObject,
  order: BaseValueObject | undefined,
): BaseValueObject | undefined {
  const lists = numbersIn(list);
  // For a number that is stored as a text, the engine would also count such texts in the list.
  const value = wanted.isString() ? wanted.convertToNumberObjectValue() : wanted;
  if (!lists || !value.isNumber() || (order && !order.isNumber())) return undefined;
  const number = Number(value.getValue());
  let [smaller, equal, larger] = [0, 0, 0];
  for (const numbers of lists) {
    if (!(numbers instanceof Float64Array)) return numbers;
    const first = firstIndex(numbers.length, (at) => compareNumbers(numbers[at] ?? 0, number) >= 0);
    const end = firstIndex(numbers.length, (at) => compareNumbers(numbers[at] ?? 0, number) > 0);
    smaller += first;
    equal += end - first;
    larger += numbers.length - end;
  }
  if (equal === 0) return ErrorValueObject.create(ErrorType.NA);
  const first = 1 + (order?.getValue() ? smaller : larger);
  return NumberValueObject.create(name === "RANK.AVG" ? first + (equal - 1) / 2 : first);
}

export const speedUpRank = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (number, list, ...order) =>
        rankOf(own.name, number, list, order[0]) ?? calculate(number, list, ...order),
  );
