import { seenNumber } from "./compared-numbers.ts";

/** Moves the decimal point without the rounding errors of a multiplication. */
function shifted(number: number, places: number): number {
  const [digits = "0", exponent = "0"] = String(number).split("e");
  return Number(`${digits}e${Number(exponent) + places}`);
}

/**
 * Rounds a number to some decimals, based on its displayed digits: 1.005 is rounded up, although the binary number is
 * slightly smaller.
 */
export function roundedTo(number: number, decimals: number, round: (size: number) => number = Math.round): number {
  const places = Math.trunc(decimals);
  return Math.sign(number) * shifted(round(shifted(seenNumber(Math.abs(number)), places)), -places);
}
