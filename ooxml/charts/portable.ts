/** Exports for pages: the formats and trend lines of charts. */
export { fitPolynomial, type Sample } from "./least-squares.ts";
export { fmtDataLabel, fmtNum, numberColor, round12 } from "./number-format.ts";
