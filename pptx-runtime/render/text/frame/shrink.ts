/** Text that shrinks to fit its frame. */
import type { TextBodyModel } from "../../../file/index.ts";
import type { TextLine } from "../../tree/index.ts";
import { isBlank } from "../characters.ts";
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
/** Text may be this much too tall before it shrinks at all. */
const OVERFLOW_ALLOWANCE = 1.03;
/** What is this many times too tall fits at no step, and each would cost as much as the first. */
const HOPELESS_OVERFLOW = 10;

export function storedShrinkage({ autofit, fontScale = 1, lnSpcReduction = 0 }: TextBodyModel): Shrinkage {
  return autofit === "shrink" ? { fontScale, lnSpcReduction } : { fontScale: 1, lnSpcReduction: 0 };
}

/** A scale that the file stores stands as it is. Else the first step that fits is taken, or failing that the last. */
export function shrinkToFit(
  body: TextBodyModel,
  targetHeight: number,
  layOut: (shrinkage: Shrinkage) => TextStack,
): { stack: TextStack; shrinkage: Shrinkage } {
  const stored = storedShrinkage(body);
  let result = { stack: layOut(stored), shrinkage: stored };
  const mayShrink = body.autofit === "shrink" && body.fontScale === undefined;
  const span = fitSpan(result.stack);
  if (!mayShrink || span <= targetHeight * OVERFLOW_ALLOWANCE) return result;
  const steps = span > targetHeight * HOPELESS_OVERFLOW ? SHRINK_STEPS.slice(-1) : SHRINK_STEPS;
  for (const { fontScale, lnSpcReduction } of steps) {
    const shrinkage = { fontScale, lnSpcReduction: Math.max(lnSpcReduction, stored.lnSpcReduction) };
    result = { stack: layOut(shrinkage), shrinkage };
    if (fitSpan(result.stack) <= targetHeight) break;
  }
  return result;
}

/** Blank lines above and below the text need not fit. */
function fitSpan({ lines, contentHeight }: TextStack): number {
  const visible = ({ runs }: TextLine) => runs.some(({ text }) => !isBlank(text));
  const [first, last] = [lines.find(visible), lines.findLast(visible)];
  return first && last ? last.top + last.height - first.top : contentHeight;
}
