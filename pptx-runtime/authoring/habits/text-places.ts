/**
 * Finds a template's placeholder for running text. A line below the title or a source at the bottom is a text
 * placeholder as well.
 */
import { EMU_PER_PX } from "../../../shared/index.ts";
import type { TemplateLayout } from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";

/**
 * The minimum size of a placeholder for running text, relative to the page. Lower placeholders are for single lines,
 * and narrower ones for captions.
 */
const RUNNING = { w: 0.3, h: 0.2 };
/** The types of placeholders for running text. One without a type takes content of any kind. */
export const TEXT_TYPES = ["", "obj", "body"];
const VERTICAL_LAYOUTS = ["vertTx", "vertTitleAndTx"];

export interface TemplatePlace {
  readonly type: string;
  readonly place: PxRect;
}

/** The layout's placeholders in pixels, in its order. */
export function placesOf({ placeholders }: TemplateLayout, { scale }: RenderSlide): TemplatePlace[] {
  const inPx = (emu: number) => (emu * scale) / EMU_PER_PX;
  return placeholders.map(({ type, x, y, cx, cy }) => ({
    type,
    place: { x: inPx(x), y: inPx(y), w: inPx(cx), h: inPx(cy) },
  }));
}

/** The one large text placeholder of a layout made for running text, and its index among the layout's placeholders. */
export function runningTextPlace(layout: TemplateLayout, page: RenderSlide): { at: number; place: PxRect } | undefined {
  const places = placesOf(layout, page);
  const large = places.filter(
    ({ type, place: { w, h } }) => !isTitle(type) && w >= RUNNING.w * page.widthPx && h >= RUNNING.h * page.heightPx,
  );
  const [text, another] = large;
  const isMade = places.some(({ type }) => type === "title") && !VERTICAL_LAYOUTS.includes(layout.layoutType ?? "");
  if (!isMade || !text || another || !TEXT_TYPES.includes(text.type)) return undefined;
  return { at: places.indexOf(text), place: text.place };
}

export function isTitle(type: string): boolean {
  return type === "title" || type === "ctrTitle";
}
