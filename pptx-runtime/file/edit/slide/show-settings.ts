/** Edits a slide's settings for the slide show. */
import type { SlideModel } from "../../model/index.ts";
import {
  patchSlideAdvanceTimeXml,
  patchSlideHiddenXml,
  patchSlideTransitionXml,
  readSlideAdvanceTimeXml,
  readSlideHiddenXml,
  readSlideTransitionXml,
  type TransitionKind,
} from "../../patch/index.ts";

export function getSlideTransition(slide: SlideModel): TransitionKind {
  return readSlideTransitionXml(slide.bodySuffix);
}

export function setSlideTransition(slide: SlideModel, kind: TransitionKind): void {
  slide.bodySuffix = patchSlideTransitionXml(slide.bodySuffix, kind);
  slide.structureDirty = true;
}

/** The milliseconds after which the show continues automatically. Null if it waits for a click. */
export function getSlideAdvanceTime(slide: SlideModel): number | null {
  return readSlideAdvanceTimeXml(slide.bodySuffix);
}

export function setSlideAdvanceTime(slide: SlideModel, milliseconds: number | null): void {
  slide.bodySuffix = patchSlideAdvanceTimeXml(slide.bodySuffix, milliseconds);
  slide.structureDirty = true;
}

export function getSlideHidden(slide: SlideModel): boolean {
  return readSlideHiddenXml(slide.bodyPrefix);
}

export function setSlideHidden(slide: SlideModel, hidden: boolean): void {
  slide.bodyPrefix = patchSlideHiddenXml(slide.bodyPrefix, hidden);
  slide.structureDirty = true;
}
