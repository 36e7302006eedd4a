/**
 * Numbers with more digits than a spreadsheet stores. Account, card and identity numbers that were typed as numbers have
 * lost their last digits. They must not be read as if these were zeros.
 */
import { MAX_DIGITS } from "./typed-numbers.ts";

/** A number with more digits than this isn't a round number. */
const ROUND_DIGITS = 10;

/** Whether digits may be lost. Some programs store the sixteenth one, too, so that card numbers are complete. */
function mayLackDigits(number: number): boolean {
  return Math.abs(number) >= 10 ** MAX_DIGITS && !(Number.isSafeInteger(number) && number % 10 !== 0);
}

/** A number with all of its digits, but without zeros in place of lost ones. */
export function storedDigits(number: number): string {
  if (Number.isInteger(number) && !mayLackDigits(number)) return String(number);
  const rounded = Number(number.toPrecision(MAX_DIGITS));
  return (mayLackDigits(number) ? rounded.toExponential() : String(rounded)).toUpperCase();
}

/** A remark for agents, who would otherwise copy an incomplete number. Empty for complete and for round ones. */
export function lostDigitsRemark(number: number): string {
  const isRound = Number(number.toPrecision(ROUND_DIGITS)) === number;
  return mayLackDigits(number) && !isRound ? ` (digits after the ${MAX_DIGITS}th are lost)` : "";
}

/** A number as agents read it. */
export const numberForAgents = (number: number) => storedDigits(number) + lostDigitsRemark(number);
