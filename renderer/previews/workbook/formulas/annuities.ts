/** Computes loans and savings with constant payments. Money that a person pays is negative. */

export interface Annuity {
  /** The interest rate for each period. */
  readonly rate: number;
  readonly periods: number;
  /** Payments are made at the beginning of each period. */
  readonly paysFirst: boolean;
}

/** The interest on 1 after all periods. Adding a small rate to 1 would lose its last digits. */
const interestOn = ({ rate, periods }: Annuity) =>
  rate > -1 ? Math.expm1(periods * Math.log1p(rate)) : (1 + rate) ** periods - 1;

const growth = (annuity: Annuity) => 1 + interestOn(annuity);

/** The future value of payments of 1. */
function partsGrown(annuity: Annuity): number {
  const { rate, periods, paysFirst } = annuity;
  return rate === 0 ? periods : (interestOn(annuity) / rate) * (paysFirst ? 1 + rate : 1);
}

export const paymentOf = (annuity: Annuity, present: number, future: number) =>
  -(present * growth(annuity) + future) / partsGrown(annuity);

export const futureOf = (annuity: Annuity, payment: number, present: number) =>
  -(present * growth(annuity) + payment * partsGrown(annuity));

export const presentOf = (annuity: Annuity, payment: number, future: number) =>
  -(future + payment * partsGrown(annuity)) / growth(annuity);
