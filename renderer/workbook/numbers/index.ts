/** Displays, edits and parses numbers in cells as other spreadsheets do. */
export { asDrawn } from "./as-drawn.ts";
export { withDecimals } from "./decimals.ts";
export { editedNumber } from "./edited-content.ts";
export { GENERAL_CHARACTERS, generalDisplayWithin } from "./general.ts";
export { installNumberDisplay } from "./install-number-display.ts";
export { type NumberFormatCategory, numberFormatCategory } from "./number-format-category.ts";
export { contentText, type FormattedCell, replaceInParts, replaceInValue, richTextOf } from "./replaced-value.ts";
export {
  DRAWN_NARROWER,
  followTypedNumbers,
  isNumberCut,
  makeRoomForNumbers,
  widenColumns,
} from "./room-for-numbers.ts";
export {
  addMonthsToSerial,
  addWorkdaysToSerial,
  dateOfSerial,
  parseSeriesNumber,
  serialOfDate,
} from "./serial-days.ts";
export { cellOfMeaning, enteredValue, readText } from "./typed-numbers.ts";
