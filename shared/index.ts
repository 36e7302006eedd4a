/** Small helpers for the whole project. Nothing here depends on the rest of it. */
export { ByteReader, readIfComplete } from "./byte-reader.ts";
export { isOneOf } from "./choices.ts";
export { commonTexts } from "./common-texts.ts";
export { CodedError, errorCode, errorMessage, orElse } from "./errors.ts";
export { FONT_SIZE_SCALES, snapFontSizeScale } from "./font-scale.ts";
export { FORMAT_COLORS } from "./format-colors.ts";
export { withCommonDigits } from "./format-languages.ts";
export { parsedJson } from "./json.ts";
export { LruCache } from "./lru-cache.ts";
export { getOrCreate, groupBy } from "./memo.ts";
export { AsyncMutex } from "./mutex.ts";
export {
  clamp,
  compareVersionNumbers,
  firstIndex,
  maxOf,
  minOf,
  roundTo,
  sumOf,
  twoDigits,
  wholeNumbers,
} from "./numbers.ts";
export { digitByDigit, type Numerals, romanNumeral, spokenNumber } from "./numerals.ts";
export {
  fileNameOf,
  folderOf,
  isAbsolutePath,
  isSamePath,
  isWorkbookPath,
  normalizePath,
  resolveInProject,
  stemOf,
  successorOf,
  toProjectRelativePath,
  WORKBOOK_EXTENSIONS,
} from "./paths.ts";
export { escapeRegExp, isFoundIn } from "./patterns.ts";
export { photoOrientation, withoutOrientation } from "./photo-orientation.ts";
export { compact, deepCopy, isPlainRecord, isRecord, isSameJson, mapValues, unlessEmpty } from "./records.ts";
export { shortened } from "./shortened.ts";
export { type MarkedPart, markedParts, resolveStressMarks, withoutMarks, withoutMarksIn } from "./stress-marks.ts";
export { isSvgDrawable } from "./svg-effort.ts";
export { decodeText } from "./text-decoding.ts";
export { themeTints } from "./theme-tints.ts";
export { TiffStructure } from "./tiff-structure.ts";
export { type UiLanguage, uiLanguageOf } from "./ui-language.ts";
export {
  ANGLE_UNITS_PER_DEGREE,
  EMU_PER_PT,
  EMU_PER_PX,
  formatFileSize,
  HUNDREDTHS_PER_POINT,
  MIB,
  ownGrowth,
  PERCENT_SCALE,
  RADIANS_PER_DEGREE,
  THOUSANDTHS_PER_PERCENT,
} from "./units.ts";
export {
  type Deferred,
  deferred,
  ended,
  MAX_TIMER_MS,
  pause,
  runUnobserved,
  turnTaker,
  waitForAll,
  withDeadline,
} from "./waiting.ts";
