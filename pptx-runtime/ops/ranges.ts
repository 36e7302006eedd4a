/** The numbers and names that the file format can hold. Other programs call a file with any other value damaged. */
import { z } from "zod";
import { ANGLE_UNITS_PER_DEGREE, PERCENT_SCALE, THOUSANDTHS_PER_PERCENT } from "../../shared/index.ts";

/** The maximum value that other programs can read for an attribute. As a length, it is about sixty metres. */
export const MAX_INT = 2 ** 31 - 1;
const MAX_TEXT_MARGIN_EMU = 51206400;

function writtenIn(unitsEach: number) {
  const most = Math.floor(MAX_INT / unitsEach);
  return z.number().min(-most).max(most);
}

/** A number in the file's own unit: EMU, milliseconds, adjust values and angles in 60000ths of a degree. */
export const FILE_NUMBER = writtenIn(1);
export const DEGREES = writtenIn(ANGLE_UNITS_PER_DEGREE);
export const PERCENT = writtenIn(THOUSANDTHS_PER_PERCENT);
export const FACTOR = writtenIn(PERCENT_SCALE);
export const SKEW_DEGREES = z.number().min(-89.99).max(89.99);
export const TEXT_MARGIN = z.number().min(0).max(MAX_TEXT_MARGIN_EMU);
export const TEXT_INDENT = z.number().min(-MAX_TEXT_MARGIN_EMU).max(MAX_TEXT_MARGIN_EMU);

const names = (list: string) => z.enum(list.trim().split(/\s+/));

export const UNDERLINE_STYLE = names(`
  none words sng dbl heavy dotted dottedHeavy dash dashHeavy dashLong dashLongHeavy dotDash dotDashHeavy dotDotDash
  dotDotDashHeavy wavy wavyHeavy wavyDbl`);

export const NUMBERING_SCHEME = names(`
  arabicPeriod arabicParenR arabicParenBoth arabicPlain arabicDbPeriod arabicDbPlain arabic1Minus arabic2Minus
  alphaLcPeriod alphaLcParenR alphaLcParenBoth alphaUcPeriod alphaUcParenR alphaUcParenBoth
  romanLcPeriod romanLcParenR romanLcParenBoth romanUcPeriod romanUcParenR romanUcParenBoth
  circleNumDbPlain circleNumWdBlackPlain circleNumWdWhitePlain
  ea1ChsPeriod ea1ChsPlain ea1ChtPeriod ea1ChtPlain ea1JpnChsDbPeriod ea1JpnKorPeriod ea1JpnKorPlain hebrew2Minus
  thaiAlphaPeriod thaiAlphaParenR thaiAlphaParenBoth thaiNumPeriod thaiNumParenR thaiNumParenBoth
  hindiAlphaPeriod hindiAlpha1Period hindiNumPeriod hindiNumParenR`);
