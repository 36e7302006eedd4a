/** The interest of an annuity, for the cases in which the engine's own search for it gives up. */
import type { Ctor } from "@univerjs/core";
import {
  type BaseFunction,
  ErrorType,
  ErrorValueObject,
  FUNCTION_NAMES_FINANCIAL,
  functionFinancial,
  NumberValueObject,
} from "@univerjs/engine-formula";

interface Annuity {
  readonly periods: number;
  readonly payment: number;
  readonly present: number;
  readonly future: number;
  /** 1 for payments at the start of each period, and 0 at its end. */
  readonly type: number;
}

/** What is left over at that rate: nothing at the right one. Scaled down where the powers would grow without end. */
function balance({ periods, payment, present, future, type }: Annuity, rate: number): number {
  if (Math.abs(rate) < 1e-12) return present + payment * periods + future;
  const growth = (1 + rate) ** (rate > 0 ? -periods : periods);
  const annuity = (payment * (1 + rate * type)) / rate;
  return rate > 0
    ? present + annuity * (1 - growth) + future * growth
    : present * growth + annuity * (growth - 1) + future;
}

/** Growth factors to look between, from nearly nothing to a thousandfold, the nearest to standing still first. */
const STEPS = Array.from({ length: 400 }, (_, at) => 10 ** ((at + 1) * 0.0075));

/** The rate nearest to 0; absent when there is none. */
export function solveRate(annuity: Annuity): number | undefined {
  const at = (rate: number) => balance(annuity, rate);
  if (at(0) === 0) return 0;
  let [lowest, highest] = [0, 0];
  for (const step of STEPS) {
    for (const rate of [step - 1, 1 / step - 1]) {
      const before = rate > 0 ? highest : lowest;
      if (at(before) * at(rate) <= 0) return bisect(at, before, rate);
      if (rate > 0) highest = rate;
      else lowest = rate;
    }
  }
  return undefined;
}

function bisect(at: (rate: number) => number, from: number, to: number): number {
  const sign = Math.sign(at(from));
  let [near, far] = [from, to];
  for (let round = 0; round < 200; round++) {
    const middle = (near + far) / 2;
    if (middle === near || middle === far) break;
    if (Math.sign(at(middle)) === sign) near = middle;
    else far = middle;
  }
  return far;
}

/** Whether the engine's search ended at a rate, and not merely ended. */
function isSolution(annuity: Annuity, rate: number): boolean {
  const sizes = [annuity.present, annuity.payment * annuity.periods, annuity.future].map(Math.abs);
  return Math.abs(balance(annuity, rate)) <= 1e-6 * Math.max(...sizes);
}

type ResultOf = (...inputs: number[]) => unknown;

const isFunctionClass = (value: unknown): value is Ctor<BaseFunction> => typeof value === "function";

/** The engine's RATE with our search behind its own; absent when the engine's is built differently. */
export function createRateExecutor(): BaseFunction | undefined {
  const Rate: unknown = functionFinancial.find(([, name]) => name === FUNCTION_NAMES_FINANCIAL.RATE)?.[0];
  if (!isFunctionClass(Rate)) return undefined;
  const ownResult: ResultOf | undefined = Reflect.get(Rate.prototype, "_getResult");
  if (typeof ownResult !== "function") return undefined;
  class PatientRate extends Rate {
    /** The two last inputs are the result's place in an array. */
    _getResult(...inputs: number[]) {
      const [periods = 0, payment = 0, present = 0, future = 0, type = 0, , row, column] = inputs;
      const own = ownResult?.apply(this, inputs);
      const annuity = { periods, payment, present, future, type };
      if (own instanceof NumberValueObject && isSolution(annuity, own.getValue())) return own;
      const rate = solveRate(annuity);
      if (rate === undefined) return ErrorValueObject.create(ErrorType.NUM);
      return NumberValueObject.create(rate, row === 0 && column === 0 ? "0%" : undefined);
    }
  }
  return new PatientRate(FUNCTION_NAMES_FINANCIAL.RATE);
}
