/** The colour and the fonts of all of a chart's text. */

import { luminance } from "../../../../ooxml/drawing/portable.ts";
import { sumOf } from "../../../../shared/index.ts";
import { isCjkFontFamily, type OpenedPptx } from "../../../file/index.ts";
import { GuidedError } from "../../guided-error.ts";
import { fillColors, isHexColor } from "./mark-colors.ts";

const LIGHT_CHART_TEXT = "#E6E6E6";
/** The luminance below which a background counts as dark. */
const DARK_BACKGROUND = 0.35;

const isFontName = (value: unknown): value is string => typeof value === "string" && value.trim() !== "";

const TEXT_OPTIONS = [
  { field: "textColor", accepts: isHexColor, form: 'one "#RRGGBB" for all chart text (axes, legend, labels)' },
  { field: "textFont", accepts: isFontName, form: 'one font family name for all chart text, e.g. "SimSun"' },
  {
    field: "textEaFont",
    accepts: (value: unknown) => isFontName(value) && isCjkFontFamily(value),
    form: 'a CJK font family name such as "SimSun"/"宋体"',
  },
];

/** Checks the text options. `prefix` is the beginning of the error, and with `nullable`, null removes an option. */
export function validateChartText(options: Record<string, unknown>, prefix: string, { nullable = false } = {}): void {
  for (const { field, accepts, form } of TEXT_OPTIONS) {
    const value = options[field];
    if (value === undefined || (nullable && value === null) || accepts(value)) continue;
    throw new GuidedError(`${prefix} ${field} is ${form}${nullable ? ", or null to clear it" : ""}.`);
  }
}

/** The requested colour, or else a light one on a dark slide. Undefined for the default colour. */
export function chartTextColorFor({ deck }: OpenedPptx, slideIndex: number, requested?: string): string | undefined {
  if (isHexColor(requested)) return requested;
  const levels = fillColors(deck.slides[slideIndex]?.background).flatMap((color) => luminance(color) ?? []);
  if (levels.length === 0) return undefined;
  const mean = sumOf(levels) / levels.length;
  return mean < DARK_BACKGROUND ? LIGHT_CHART_TEXT : undefined;
}
