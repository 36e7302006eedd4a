/**
 * Compares numbers by the 15 digits that are displayed at most. Results of binary fractions differ in the digits after
 * these, as with 0.1 + 0.2 and 0.3, or if the same amounts are added up in another order.
 */
import { MAX_DIGITS } from "./typed-numbers.ts";

/** Integers have no rounding errors. Longer ones are account or card numbers, whose digits all matter. */
const isExact = (number: number) => Number.isInteger(number) || Math.abs(number) >= 10 ** MAX_DIGITS;

/** Returns the same value for all numbers that count as equal. */
export const seenNumber = (number: number) => (isExact(number) ? number : Number(number.toPrecision(MAX_DIGITS)));

/** The relative difference above which two numbers are never equal. This avoids a slower comparison in most cases. */
const SURELY_DIFFERENT = 1.1 * 10 ** (1 - MAX_DIGITS);

/** Negative if the first number is smaller, positive if it is larger, and 0 if both are equal. */
export function compareNumbers(one: number, other: number): number {
  const difference = one - other;
  if (difference === 0 || !(Math.abs(difference) <= Math.abs(one) * SURELY_DIFFERENT)) return difference;
  return seenNumber(one) - seenNumber(other);
}
