/** Look-ups that several reads of one slide share. */
import { findStartTag, getAttr } from "../../../ooxml/index.ts";
import {
  elementCNvPrId,
  getSlideAnimations,
  type OpenedPptx,
  type SlideAnimation,
  type SlideElement,
  type SlideModel,
} from "../../file/index.ts";
import { invalidRequest } from "../errors.ts";
import { slideAt } from "../rendering/render-slide.ts";

export interface PlaceholderRef {
  readonly type: string;
  readonly idx: string;
}

export function requireSlideInRange(opened: OpenedPptx, slideIndex: number): SlideModel {
  const slide = slideAt(opened, slideIndex);
  if (!slide) throw invalidRequest(`slideIndex ${slideIndex} is out of range`);
  return slide;
}

/** Reads an element's placeholder from its XML, with the format's defaults. */
export function placeholderOf({ anchor: { originalXml: xml } }: SlideElement): PlaceholderRef | undefined {
  const tag = findStartTag(xml, "p:ph");
  return tag && { type: getAttr(xml, "type", tag.start) ?? "obj", idx: getAttr(xml, "idx", tag.start) ?? "0" };
}

/** Each animation with its element, which may be in a group or missing. */
export function animationTargets(slide: SlideModel): [SlideAnimation, SlideElement | undefined][] {
  const elements = withDescendants(slide.elements);
  return getSlideAnimations(slide).map((animation) => [
    animation,
    elements.find((element) => elementCNvPrId(element) === `e_${animation.spid}`),
  ]);
}

function withDescendants(elements: readonly SlideElement[]): SlideElement[] {
  return elements.flatMap((element) =>
    element.type === "group" ? [element, ...withDescendants(element.children)] : element,
  );
}
