/** Displays and reads numbers as people expect, if the library for number formats doesn't. */
export { isDotted, narrowText } from "./chinese-dates.ts";
export { storedFormat } from "./chinese-display.ts";
export { compareNumbers, seenNumber } from "./compared-numbers.ts";
export { roundedTo } from "./decimals.ts";
export { lostDigitsRemark, numberForAgents, storedDigits } from "./long-numbers.ts";
export { dayInText, numberInText } from "./numbers-in-texts.ts";
export { findRate, isRateOf, solveRate } from "./rates.ts";
export { formattedText, numberColor, shownNumber } from "./shown-number.ts";
export { textOfNumber } from "./text-of-number.ts";
export { MAX_DIGITS, readPlainNumber, readTypedNumber, type TypedNumber } from "./typed-numbers.ts";
