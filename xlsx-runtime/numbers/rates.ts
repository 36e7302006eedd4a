/** Computes the interest rate of a series of payments. */

interface Payments {
  readonly periods: number;
  readonly payment: number;
  readonly present: number;
  readonly future: number;
  /** 1 if the payments are at the beginning of each period, and 0 if they are at its end. */
  readonly type: number;
}

/**
 * The remaining amount after all payments, which is 0 for the correct rate. It is scaled down if the powers would
 * become too large.
 */
function balance({ periods, payment, present, future, type }: Payments, rate: number): number {
  if (Math.abs(rate) < 1e-12) return present + payment * periods + future;
  const growth = (1 + rate) ** (rate > 0 ? -periods : periods);
  const annuity = (payment * (1 + rate * type)) / rate;
  return rate > 0
    ? present + annuity * (1 - growth) + future * growth
    : present * growth + annuity * (growth - 1) + future;
}

/** Growth factors up to 1000. The search uses these and their reciprocals, beginning with those near 1. */
const STEPS = Array.from({ length: 400 }, (_, at) => 10 ** ((at + 1) * 0.0075));

/** The rate nearest to 0 for which the result is 0. Undefined if there is none. */
export function findRate(at: (rate: number) => number): number | undefined {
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

export const solveRate = (payments: Payments): number | undefined => findRate((rate) => balance(payments, rate));

/** Whether a rate that was found is correct. */
export function isRateOf(annuity: Payments, rate: number): boolean {
  const sizes = [annuity.present, annuity.payment * annuity.periods, annuity.future].map(Math.abs);
  return Math.abs(balance(annuity, rate)) <= 1e-6 * Math.max(...sizes);
}
