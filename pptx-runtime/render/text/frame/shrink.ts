/** Text that shrinks to fit its frame. */
import { maxOf, roundTo } from "../../../../shared/index.ts";
import type { TextBodyModel } from "../../../file/index.ts";
import type { TextLine } from "../../tree/index.ts";
import { isBlank, isWideChar } from "../characters.ts";
import { MIN_AUTOFIT_FONT_SCALE } from "../run-style.ts";
import type { TextStack } from "./stack.ts";

export interface Shrinkage {
  readonly fontScale: number;
  readonly lnSpcReduction: number;
}

const SHRINK_STEPS: readonly Shrinkage[] = [
  { fontScale: 0.925, lnSpcReduction: 0 },
  { fontScale: 0.85, lnSpcReduction: 0.1 },
  { fontScale: 0.775, lnSpcReduction: 0.1 },
  { fontScale: MIN_AUTOFIT_FONT_SCALE, lnSpcReduction: 0.2 },
];
/** How much too tall text can be without being shrunk, as a factor. */
const OVERFLOW_ALLOWANCE = 1.03;
/**
 * A text that is too tall by this factor doesn't fit at any step, so none is tried: each would take as long as the
 * first.
 */
const HOPELESS_OVERFLOW = 10;
/**
 * The minimum distance between lines of full-width characters, in font sizes. These fill their whole line, and would
 * touch with less.
 */
const MIN_WIDE_PITCH = 1.1;

export function storedShrinkage({ autofit, fontScale = 1, lnSpcReduction = 0 }: TextBodyModel): Shrinkage {
  return autofit === "shrink" ? { fontScale, lnSpcReduction } : { fontScale: 1, lnSpcReduction: 0 };
}

interface ShrunkText {
  readonly stack: TextStack;
  readonly shrinkage: Shrinkage;
}

/**
 * Shrinks a text to fit its frame. A scale from the file is used as it is. Otherwise the first step that fits is used,
 * or the last one if none does.
 */
export function shrinkToFit(
  body: TextBodyModel,
  targetHeight: number,
  layOut: (shrinkage: Shrinkage) => TextStack,
): ShrunkText {
  const stored = storedShrinkage(body);
  const attempt = (shrinkage: Shrinkage): ShrunkText => ({ stack: layOut(shrinkage), shrinkage });
  const fits = ({ stack }: ShrunkText) => fitSpan(stack) <= targetHeight;
  let result = attempt(stored);
  const mayShrink = body.autofit === "shrink" && body.fontScale === undefined;
  const span = fitSpan(result.stack);
  if (!mayShrink || span <= targetHeight * OVERFLOW_ALLOWANCE) return result;
  const steps = span > targetHeight * HOPELESS_OVERFLOW ? SHRINK_STEPS.slice(-1) : SHRINK_STEPS;
  let tooLarge = 1;
  for (const { fontScale, lnSpcReduction } of steps) {
    tooLarge = result.shrinkage.fontScale;
    result = attempt({ fontScale, lnSpcReduction: Math.max(lnSpcReduction, stored.lnSpcReduction) });
    if (fits(result)) break;
  }
  const wider = withWiderLines(result.shrinkage, stored.lnSpcReduction, closestWideLines(result.stack));
  if (!wider) return result;
  const spaced = attempt(wider);
  return fits(spaced) ? enlarged(spaced, tooLarge, attempt, fits) : spaced;
}

/**
 * The largest size that fits, below one that doesn't: the smaller text may have fewer or lower lines, which leave room
 * for it.
 */
function enlarged(
  text: ShrunkText,
  tooLarge: number,
  attempt: (shrinkage: Shrinkage) => ShrunkText,
  fits: (text: ShrunkText) => boolean,
): ShrunkText {
  let best = text;
  let [low, high] = [Math.floor(100 * text.shrinkage.fontScale), Math.round(100 * tooLarge)];
  while (high - low > 1) {
    const middle = Math.floor((low + high) / 2);
    const tried = attempt({ ...text.shrinkage, fontScale: middle / 100 });
    if (fits(tried)) [low, best] = [middle, tried];
    else high = middle;
  }
  return best;
}

/** Separates lines again by using smaller letters, which save as much room as closer lines. */
function withWiderLines(
  { fontScale, lnSpcReduction }: Shrinkage,
  minReduction: number,
  closeness: number,
): Shrinkage | undefined {
  if (closeness >= MIN_WIDE_PITCH || lnSpcReduction <= minReduction) return undefined;
  const reduction = roundTo(Math.max(1 - ((1 - lnSpcReduction) * MIN_WIDE_PITCH) / closeness, minReduction), 3);
  return {
    fontScale: roundTo((fontScale * (1 - lnSpcReduction)) / (1 - reduction), 3),
    lnSpcReduction: reduction,
  };
}

/** The largest type of a line's full-width characters. */
function wideSizeOf({ runs }: TextLine): number {
  return maxOf(
    runs.map(({ text, fontSizePx }) => (isWideChar(text.codePointAt(0) ?? 0) ? fontSizePx : 0)),
    0,
  );
}

/** The smallest distance between two lines of full-width characters, in font sizes. */
function closestWideLines({ lines }: TextStack): number {
  const sizes = lines.map(wideSizeOf);
  let closest = Infinity;
  for (const [index, line] of lines.entries()) {
    const [above, size] = [lines[index - 1], sizes[index]];
    if (above && sizes[index - 1] && size) closest = Math.min(closest, (line.top - above.top) / size);
  }
  return closest;
}

/** The height that has to fit. Blank lines above and below the text don't count. */
function fitSpan({ lines, contentHeight }: TextStack): number {
  const [first, last] = [lines.find(isVisible), lines.findLast(isVisible)];
  if (!first || !last) return contentHeight;
  return Math.min(last.top + last.height, loneLineEnd(lines)) - first.top;
}

/** The end of a single line of full-width characters, without the space that some fonts have around them. */
export function loneLineEnd(lines: readonly TextLine[]): number {
  const [line, another] = lines.filter(isVisible);
  const wideSize = line && !another ? wideSizeOf(line) : 0;
  return line && wideSize > 0 ? line.top + MIN_WIDE_PITCH * wideSize : Infinity;
}

function isVisible({ runs }: TextLine): boolean {
  return runs.some(({ text }) => !isBlank(text));
}
