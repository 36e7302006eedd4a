/**
 * Ignores binary rounding errors beyond the 15 digits that people can see, where the engine would include them in
 * comparisons.
 */
import {
  ArrayValueObject,
  type BaseFunction,
  BaseReferenceObject,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
  NumberValueObject,
} from "@univerjs/engine-formula";
import { compareNumbers, seenNumber } from "../numbers/index.ts";
import { Sum, times } from "./columns/exact-sums.ts";
import { MEETS } from "./comparisons.ts";
import { corrected } from "./corrected-functions.ts";
import { each } from "./values.ts";

type Add = NumberValueObject["plusBy"];

let isPatched = false;

/**
 * Compares and subtracts numbers by their visible digits. In the engine, equal-looking totals may differ, and
 * SQRT(2)^2-2 isn't 0.
 */
export function computeBySeenDigits(): void {
  if (isPatched) return;
  isPatched = true;
  const { prototype } = NumberValueObject;
  if (!Reflect.has(prototype, "_compareFiniteNumber")) throw new Error("The engine compares numbers in another way");
  Reflect.set(prototype, "_compareFiniteNumber", (one: number, other: number, operator: string) =>
    MEETS[operator]?.(compareNumbers(one, other)),
  );
  const withoutRoundingError = (add: Add, sign: number): Add =>
    function (this: NumberValueObject, value) {
      const isSame = typeof value === "number" && compareNumbers(this.getValue(), sign * value) === 0;
      return isSame ? NumberValueObject.create(0) : add.call(this, value);
    };
  prototype.plusBy = withoutRoundingError(prototype.plusBy, -1);
  prototype.minusBy = withoutRoundingError(prototype.minusBy, 1);
}

/** A number without the digits beyond the 15th, and any other value as it is. */
export const roundedToVisibleDigits = (value: BaseValueObject): BaseValueObject =>
  value.isNumber() ? NumberValueObject.create(seenNumber(Number(value.getValue())), value.getPattern()) : value;

/** Rounds arguments to their visible digits. `isCompared` tells which arguments are only compared with others. */
export const correctCompared = (isCompared: (place: number, count: number) => boolean) => (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (...values) =>
        calculate(
          ...values.map((value, at) => (isCompared(at, values.length) ? each(value, roundedToVisibleDigits) : value)),
        ),
  );

/** A number that notes when it is read. */
class NotedNumber extends NumberValueObject {
  constructor(
    private readonly number: number,
    private readonly note: (number: number) => void,
  ) {
    super(number);
  }

  override getValue(): number {
    this.note(this.number);
    return this.number;
  }
}

function noted(range: BaseReferenceObject, note: (number: number) => void): BaseReferenceObject {
  const copy: BaseReferenceObject = Object.create(range);
  copy.iterator = (visit) =>
    range.iterator((value, row, column) =>
      visit(value?.isNumber() ? new NotedNumber(Number(value.getValue()), note) : value, row, column),
    );
  return copy;
}

const [AVERAGES, SUMS] = [
  [1, 101],
  [9, 109],
];

/**
 * Corrects SUBTOTAL. Only the engine knows which cells count, as it skips hidden rows and other totals. So the numbers
 * note which of them it reads, and these are added exactly.
 */
const correctTotal = (own: BaseFunction) =>
  corrected(own, (calculate) => (kind, ...values) => {
    const number = Math.floor(Number(kind.getValue()));
    const isAverage = AVERAGES.includes(number);
    if (!isAverage && !SUMS.includes(number)) return calculate(kind, ...values);
    const sum = new Sum();
    let count = 0;
    const note = (one: number) => {
      sum.add(one);
      count++;
    };
    const result = calculate(
      kind,
      ...values.map((value: unknown) => (value instanceof BaseReferenceObject ? noted(value, note) : value) as never),
    );
    if (!(result instanceof NumberValueObject)) return result;
    const total = NumberValueObject.create(sum.value);
    return isAverage ? total.divided(NumberValueObject.create(count)) : total;
  });

function addProducts(
  first: readonly (readonly number[])[],
  others: readonly BaseValueObject[],
  rowCount: number,
  columnCount: number,
): BaseValueObject {
  const sum = new Sum();
  for (let row = 0; row < rowCount; row++)
    for (let column = 0; column < columnCount; column++) {
      let product = first[row]?.[column] ?? 0;
      for (const other of others) {
        const factor = other instanceof ArrayValueObject ? other.get(row, column) : other;
        if (!factor) return ErrorValueObject.create(ErrorType.VALUE);
        if (factor.isError()) return factor;
        product = factor.isNumber() ? times(product, Number(factor.getValue())) : 0;
      }
      sum.add(product);
    }
  return NumberValueObject.create(sum.value);
}

function correctProducts(own: BaseFunction): BaseFunction {
  const copy: BaseFunction = Object.create(own);
  Reflect.set(copy, "_sumProduct", addProducts);
  return copy;
}

/** Functions that only compare numbers. */
const COMPARING = "DELTA GESTEP MODE MODE.MULT MODE.SNGL PERCENTRANK PERCENTRANK.EXC PERCENTRANK.INC".split(" ");

/** Functions that use visible digits. The first three would otherwise give another total than SUM. */
export const SEEING_FUNCTIONS = [
  { name: "SUBTOTAL", correct: correctTotal },
  { name: "AGGREGATE", correct: correctTotal },
  { name: "SUMPRODUCT", correct: correctProducts },
  ...COMPARING.map((name) => ({ name, correct: correctCompared(() => true) })),
];
