/** Money that is paid or saved in equal parts. What one pays out is negative. */

export interface Annuity {
  /** For each period. */
  readonly rate: number;
  readonly periods: number;
  /** Each part is paid when its period begins. */
  readonly paysFirst: boolean;
}

const growth = ({ rate, periods }: Annuity) => (1 + rate) ** periods;

/** What equal parts of 1 have grown to at the end. */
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
