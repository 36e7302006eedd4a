/**
 * Finds the usual positions of a deck's titles and the text below them. On a single page, these may have been enlarged
 * or moved by hand.
 */
import { areaOf, bestBy, intersectionArea, nodeIndex, type TemplateLayout, tally } from "../../analysis/index.ts";
import { HEADING_TYPES } from "../../file/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { placeholderOf } from "./page-frame.ts";
import { placesOf } from "./text-places.ts";

const SAME_PLACE_PX = 6;
/**
 * The weight of the placeholder's position in the layout, compared with 1 for that of a page. It is lower if the text
 * was moved, and not only enlarged.
 */
const TEMPLATE = { grown: 1, moved: 0.5 };

type Text = PxRect & { readonly id: string };

interface TitledPage {
  readonly title: Text;
  readonly body?: Text;
}

/** The usual positions of title and text, for a page whose title is elsewhere than most. */
export function usualPlaces(
  { title, body }: TitledPage,
  others: readonly TitledPage[],
  slide: RenderSlide,
  layouts: readonly TemplateLayout[],
): { readonly title: PxRect; readonly body?: PxRect } | undefined {
  const own = layouts.find(({ path }) => path === slide.layoutPath);
  const places = own ? placesOf(own, slide) : [];
  const isHeld = (text: Text) => placeholderOf(nodeIndex(slide).get(text.id)) !== undefined;
  const above = isHeld(title) ? places.find(({ type }) => type === "title")?.place : undefined;
  const hasGrown = above !== undefined && isNear({ ...above, h: title.h }, title);
  const titles = others.map((page) => page.title);
  const usual = usualPlace(title, titles, above, hasGrown);
  if (isNear(usual, title)) return undefined;
  if (!body) return { title: usual };

  const texts = places.flatMap(({ type, place }) => (HEADING_TYPES.has(type) ? [] : place));
  const below = isHeld(body) ? bestBy(texts, areaOf) : undefined;
  const hasMoved = below !== undefined && isNear({ ...below, y: body.y, h: body.h }, body);
  const bodies = others.flatMap((page) => page.body ?? []);
  const text = usualPlace(body, bodies, below, hasMoved);
  return intersectionArea(usual, text) <= intersectionArea(title, body) ? { title: usual, body: text } : undefined;
}

/** The most frequent position. */
function usualPlace(own: PxRect, others: readonly PxRect[], template: PxRect | undefined, hasGrown: boolean): PxRect {
  const places = [...(template ? [template] : []), ...others];
  const weighted = places.map((place) => {
    const same = places.find((other) => isNear(other, place));
    return [same, place === template ? TEMPLATE[hasGrown ? "grown" : "moved"] : 1] as const;
  });
  const { x, y, w, h } = tally(weighted)[0]?.[0] ?? own;
  return { x, y, w, h };
}

function isNear(one: PxRect, other: PxRect): boolean {
  return (["x", "y", "w", "h"] as const).every((side) => Math.abs(one[side] - other[side]) <= SAME_PLACE_PX);
}
