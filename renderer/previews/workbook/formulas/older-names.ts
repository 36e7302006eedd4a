import type FormulaParser from "fast-formula-parser";

/** The current names of functions that formulas may contain under their former names. */
const NEWER_NAMES: Readonly<Record<string, string>> = {
  BINOMDIST: "BINOM.DIST",
  CONFIDENCE: "CONFIDENCE.NORM",
  COVAR: "COVARIANCE.P",
  EXPONDIST: "EXPON.DIST",
  NORMDIST: "NORM.DIST",
  NORMINV: "NORM.INV",
  NORMSINV: "NORM.S.INV",
  POISSON: "POISSON.DIST",
};

export function addOlderNames({ functions }: FormulaParser): void {
  for (const [older, newer] of Object.entries(NEWER_NAMES)) {
    const known = functions[newer];
    if (known) functions[older] ??= known;
  }
  const distribution = functions["NORM.S.DIST"];
  // The new function can also compute the density.
  if (distribution) functions.NORMSDIST ??= (value) => distribution(value ?? { value: null }, { value: true });
}
