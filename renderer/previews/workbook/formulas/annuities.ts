/** Computes loans and savings with constant payments. Money that a person pays is negative. */

export interface Annuity {
  /** The interest rate for each period. */
  readonly rate: number;
  readonly periods: number;
  /** Payments are made at the beginning of each period. */
  readonly paysFirst: boolean;
}

const growth = ({ rate, periods }: Annuity) => (1 + rate) ** periods;

/** The future value of payments of 1. */
function partsGrown(annuity: Annuity): number {
  const { rate, periods, paysFirst } = annuity;
  return rate === 0 ? periods : ((growth(annuity) - 1) / rate) * (paysFirst ? 1 + rate : 1);
}

export const paymentOf = (annuity: Annuity, present: number, future: number) =>
  -(present * growth(annuity) + future) / partsGrown(annuity);

export const futureOf = (annuity: Annuity, payment: number, present: number) =>
  -(present * growth(annuity) + payment * partsGrown(annuity));

export const presentOf = (annuity: Annuity, payment: number, future: number) =>
  -(future + payment * partsGrown(annuity)) / growth(annuity);
