/**
 * Measures how much space a template's drawings leave. They may cover the placeholders for title and text, and not
 * every layout has space for running text.
 */
import { EMU_PER_PX } from "../../../shared/index.ts";
import { type BlockRegion, drawnShare, isParted, type TemplateLayout, templateArea } from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { isTitle, placesOf, runningTextPlace } from "./text-places.ts";

/** The part of a placeholder where its text begins, in shares of its size. */
const START = { title: { w: 0.6, h: 1 }, text: { w: 0.6, h: 0.5 } };
/**
 * The limits for the share of that part that drawings cover. Up to `least`, the part counts as free. If they cover
 * `most` of it or more, they are a background for the text.
 */
const COVERED = { least: 0.03, most: 0.97 };

/** The template's content area on pages like this one. */
export function areaLike(
  page: RenderSlide,
  slides: readonly RenderSlide[],
  layouts: readonly TemplateLayout[],
): BlockRegion | undefined {
  const inEmu = (px: number) => (px * EMU_PER_PX) / page.scale;
  const size = { cx: inEmu(page.widthPx), cy: inEmu(page.heightPx) };
  return templateArea(layouts, page.layoutPath, size, page, slides);
}

/**
 * Tells whether the beginning of the text in a layout's title and body placeholders is free of drawings, or has one as
 * its background.
 */
export function hasClearPlaces(layout: TemplateLayout, page: RenderSlide): boolean {
  const title = placesOf(layout, page).find(({ type }) => isTitle(type))?.place;
  const text = runningTextPlace(layout, page)?.place;
  const isClear = (place: PxRect | undefined, { w, h }: (typeof START)["title"]) => {
    const covered = place ? drawnShare(page, { ...place, w: w * place.w, h: h * place.h }) : 0;
    return covered <= COVERED.least || covered >= COVERED.most;
  };
  return isClear(title, START.title) && isClear(text, START.text) && !(text && isParted(page, text));
}
