/** Financial functions. */
import FormulaParser, { type Argument, type SheetFunction } from "fast-formula-parser";
import { sumOf } from "../../../../shared/index.ts";
import { findRate, solveRate } from "../../../../xlsx-runtime/numbers/index.ts";
import { type Annuity, futureOf, paymentOf, presentOf } from "./annuities.ts";
import { number, numbers } from "./arguments.ts";

const { FormulaError } = FormulaParser;

const annuity = (rate?: Argument, periods?: Argument, paysFirst?: Argument): Annuity => ({
  rate: number(rate),
  periods: number(periods),
  paysFirst: number(paysFirst) !== 0,
});

const valueToday = (rate: number, payments: readonly number[]) =>
  sumOf(payments.map((payment, at) => payment / (1 + rate) ** (at + 1)));

function found(rate: number | undefined): number {
  if (rate === undefined) throw FormulaError.NUM;
  return rate;
}

/** The interest part of a payment. */
const interest: SheetFunction = (rate, period, periods, present, future, type) => {
  const whole = annuity(rate, periods, type);
  const at = number(period);
  if (at < 1 || at > whole.periods) throw FormulaError.NUM;
  if (whole.paysFirst && at === 1) return 0;
  const payment = paymentOf(whole, number(present), number(future));
  const left = futureOf({ ...whole, periods: at - 1 }, payment, number(present));
  return (left * whole.rate) / (whole.paysFirst ? 1 + whole.rate : 1);
};

export const FINANCIAL: Readonly<Record<string, SheetFunction>> = {
  PMT: (rate, periods, present, future, type) =>
    paymentOf(annuity(rate, periods, type), number(present), number(future)),
  FV: (rate, periods, payment, present, type) =>
    futureOf(annuity(rate, periods, type), number(payment), number(present)),
  PV: (rate, periods, payment, future, type) =>
    presentOf(annuity(rate, periods, type), number(payment), number(future)),
  NPV: (rate, ...payments) => valueToday(number(rate), numbers(payments)),
  IRR: (payments) => {
    const all = numbers([payments]);
    return found(findRate((rate) => valueToday(rate, all)));
  },
  RATE: (periods, payment, present, future, type) =>
    found(
      solveRate({
        periods: number(periods),
        payment: number(payment),
        present: number(present),
        future: number(future),
        type: number(type) === 0 ? 0 : 1,
      }),
    ),
  NPER: (rate, payment, present, future, type) => {
    const each = number(rate);
    if (each === 0) return -(number(present) + number(future)) / number(payment);
    const part = (number(payment) * (1 + (number(type) === 0 ? 0 : each))) / each;
    return Math.log((part - number(future)) / (part + number(present))) / Math.log(1 + each);
  },
  IPMT: interest,
  PPMT: (rate, period, periods, present, future, type) =>
    paymentOf(annuity(rate, periods, type), number(present), number(future)) -
    Number(interest(rate, period, periods, present, ...(future ? [future] : [{ value: 0 }]), ...(type ? [type] : []))),
  SLN: (cost, salvage, life) => (number(cost) - number(salvage)) / number(life),
  SYD: (cost, salvage, life, period) => {
    const years = number(life);
    return ((number(cost) - number(salvage)) * (years - number(period) + 1) * 2) / (years * (years + 1));
  },
  DDB: (cost, salvage, life, period, factor) => {
    const rate = Math.min(1, number(factor, 2) / number(life));
    let [value, lost] = [number(cost), 0];
    for (let at = 1; at <= number(period); at++) {
      lost = Math.max(0, Math.min(value * rate, value - number(salvage)));
      value -= lost;
    }
    return lost;
  },
  EFFECT: (rate, periods) => {
    const times = Math.trunc(number(periods));
    if (times < 1 || number(rate) <= 0) throw FormulaError.NUM;
    return (1 + number(rate) / times) ** times - 1;
  },
};
