/** Replaces a slide's animations, changing as little of its timing as it can. */

import { findStartTag, insertAt, replaceElements, topLevelChildren } from "../../../../ooxml/index.ts";
import type { SlideModel } from "../../model/index.ts";
import { isAnimationEffect, isAnimationTrigger, type SlideAnimation } from "./animation.ts";
import { placeAnimations } from "./placement.ts";
import { buildTimingXml } from "./sequence-xml.ts";
import { patchTimingIncrementally, rebuildMainSequence } from "./timing-patches.ts";

const END_OF_CONTENT = "</p:cSld>";

/** Replaces the whole list. Throws for an unsupported record, in which case the slide is unchanged. */
export function setSlideAnimations(slide: SlideModel, animations: readonly SlideAnimation[]): void {
  animations.forEach(validateAnimation);
  slide.bodySuffix = patchSlideTimingXml(slide.bodySuffix, animations);
  slide.structureDirty = true;
}

function validateAnimation(animation: SlideAnimation, index: number): void {
  const { effect, trigger, durationMs, delayMs, spid, paragraph = 0 } = animation;
  const refuse = (reason: string) => new Error(`Invalid animation ${index}: ${reason}.`);
  if (!isAnimationEffect(effect)) throw refuse(`unknown effect ${JSON.stringify(effect)}`);
  if (!isAnimationTrigger(trigger)) throw refuse(`unknown trigger ${JSON.stringify(trigger)}`);
  if (![durationMs, delayMs].every(Number.isFinite)) throw refuse("durationMs and delayMs must be finite numbers");
  if (![spid, paragraph].every((value) => Number.isInteger(value) && value >= 0)) {
    throw refuse("spid and paragraph must be non-negative integers");
  }
}

function patchSlideTimingXml(suffix: string, animations: readonly SlideAnimation[]): string {
  const fresh = () => buildTimingXml(placeAnimations(animations));
  if (!findStartTag(suffix, "p:timing")) return insertTiming(suffix, fresh());
  // If a timing uses extensions, it is followed by a simpler copy for older programs, which must be the same.
  return replaceElements(
    suffix,
    "p:timing",
    (timing) => patchTimingIncrementally(timing, animations) ?? rebuildMainSequence(timing, animations) ?? fresh(),
  );
}

/** Inserts the timing as the slide's last child, except for its extension list. */
function insertTiming(suffix: string, timing: string): string {
  const afterContent = suffix.indexOf(END_OF_CONTENT) + END_OF_CONTENT.length;
  const extensions = topLevelChildren(suffix, afterContent, suffix.length).find(({ name }) => name === "p:extLst");
  const at = extensions?.start ?? suffix.lastIndexOf("</p:sld>");
  return at < 0 ? suffix : insertAt(suffix, at, timing);
}
