/** Turns plain rectangles that fill the page at the back of a slide into the slide's background. */
import { takeElement } from "../../document/index.ts";
import {
  coversPage,
  elementSpid,
  hasVisibleText,
  isShapeElement,
  type ShapeElement,
  type SlideElement,
  type SlideModel,
  type SolidFill,
  strokeInvisible,
} from "../../model/index.ts";
import type { SlideSize } from "../../package/index.ts";
import { writeOwnBackground } from "./background.ts";

const MAX_AREA_RATIO = 1.05;
const OPAQUE_COLOR = /^#?[0-9a-f]{6}(?:ff)?$/i;

/** Returns whether the slide was changed. If there are several such rectangles, the frontmost gives the colour. */
export function promoteSlideBackground(slide: SlideModel, page: SlideSize): boolean {
  const backdrops: (ShapeElement & { fill: SolidFill })[] = [];
  for (const element of slide.elements) {
    if (!isPromotableBackgroundShape(element, page) || isReferencedByTiming(slide, element)) break;
    backdrops.push(element);
  }
  const color = backdrops.at(-1)?.fill.color;
  if (color === undefined) return false;
  for (const { id } of backdrops) takeElement(slide, id);
  writeOwnBackground(slide, color, { type: "solid", color });
  return true;
}

function isPromotableBackgroundShape(
  element: SlideElement,
  page: SlideSize,
): element is ShapeElement & { fill: SolidFill } {
  if (!isShapeElement(element) || element.placeholder) return false;
  const { presetGeometry = "rect", customGeometry, fill, stroke, shadow, glow } = element;
  const isRectangle = presetGeometry === "rect" && !customGeometry;
  const isOpaque = fill?.type === "solid" && OPAQUE_COLOR.test(fill.color);
  const isPlain = strokeInvisible(stroke) && !shadow && !glow && !hasVisibleText(element);
  const { offset, rot, flipH, flipV } = element.transform;
  const isUpright = rot === 0 && !flipH && !flipV;
  return isRectangle && isOpaque && isPlain && isUpright && coversPage(offset, page, MAX_AREA_RATIO);
}

/** Tells whether an animation refers to an element. Without a shape id that can't be determined, so the element stays. */
function isReferencedByTiming({ bodyPrefix, bodySuffix }: SlideModel, element: SlideElement): boolean {
  const spid = elementSpid(element);
  return spid === null || [bodyPrefix, bodySuffix].some((xml) => xml.includes(`spid="${spid}"`));
}
