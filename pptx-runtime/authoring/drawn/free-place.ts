/** Finds free room on a page, below its title. */
import {
  type BlockRegion,
  bestBy,
  bottomOf,
  collectNodeInfos,
  contentArea,
  freeRoom,
  hasText,
  isVacant,
  layoutOf,
  likeliestTitle,
  type NodeInfo,
  nodeIndex,
  type RoomNeed,
  rightOf,
} from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { placeholderOf } from "../habits/page-frame.ts";
import { areaBelow } from "../habits/side-column.ts";
import { isTitle } from "../habits/text-places.ts";

/** The smallest free part that is worth using, relative to the page. */
const MIN_ROOM: RoomNeed = { w: 0.25, h: 0.14 };
/** The lowest position at which a title without a placeholder may end, relative to the page's height. */
const TITLE_ZONE = 0.3;
/** How far the sides of the area for content may be from those of the page's elements, relative to its width. */
const IN_LINE = 0.03;

export const NO_ROOM =
  "Nothing was added, since the slide has no free room for it. Make room first, by moving, shrinking or removing what is there, or give its box.";

export interface OpenPlace {
  readonly box: PxRect;
  /** The elements that make room for it, with their new boxes. */
  readonly moved: readonly { readonly id: string; readonly box: PxRect }[];
}

/** The largest free part of `room`. */
export function freePlace(page: RenderSlide, need = MIN_ROOM, room = roomOn(page)): OpenPlace | undefined {
  const { region, trimmed } = freeRoom(page, room, need);
  // A card that fills the room isn't the ground for others.
  if (region.w === 0 || trimmed.some(({ box }) => isCard(box))) return undefined;
  return { box: contentArea(page, region), moved: trimmed.map(({ box: { id }, place }) => ({ id, box: place })) };
}

/** The page's room for content, below its title or beside it. */
export function roomOn(page: RenderSlide, template?: BlockRegion): PxRect {
  const nodes = nodeIndex(page);
  const texts = collectNodeInfos(page).filter((info) => !info.locked && hasText(info));
  const title =
    texts.find(({ id }) => isTitle(placeholderOf(nodes.get(id)) ?? "")) ??
    likeliestTitle(
      texts.filter((info) => bottomOf(info) <= TITLE_ZONE * page.heightPx),
      page,
    );
  return title ? areaBelow(title, page, template) : contentArea(page, template);
}

/**
 * The room that a page of the deck has below its title. At the sides, it ends in line with what the page has. A template
 * says little about where the deck's own pages have their content, unless this `isMeasured`.
 */
export function roomFor(page: RenderSlide, area: BlockRegion | undefined, isMeasured = false): PxRect {
  const [own, usual] = [roomOn(page), roomOn(page, area)];
  const standing = ownElements(page);
  const near = (sides: readonly number[], at: number) => {
    const those = sides.filter((side) => Math.abs(side - at) <= IN_LINE * page.widthPx);
    return those.length > 0 ? those : [at];
  };
  const x = Math.min(
    ...near(
      standing.map((info) => info.x),
      usual.x,
    ),
  );
  const end = Math.max(...near(standing.map(rightOf), rightOf(usual)));
  const y = isMeasured ? usual.y : Math.min(own.y, usual.y);
  return { x, w: end - x, y, h: Math.min(bottomOf(own), bottomOf(usual)) - y };
}

/** What a page has itself, without empty placeholders and the members of groups. */
export function ownElements(page: RenderSlide): NodeInfo[] {
  const nodes = nodeIndex(page);
  return collectNodeInfos(page).filter(({ id, locked, inGroup }) => {
    const node = nodes.get(id);
    return !locked && !inGroup && !(node && isVacant(node));
  });
}

/** The last text of a page if it is a single line in the smallest type, such as an address or a source. */
export function closingLine(page: RenderSlide): NodeInfo | undefined {
  const standing = ownElements(page);
  const last = bestBy(standing, bottomOf);
  const isSmallest = standing.every(
    ({ fontSizePx = Number.POSITIVE_INFINITY }) => fontSizePx >= (last?.fontSizePx ?? 0),
  );
  const node = last && nodeIndex(page).get(last.id);
  const isLine = last && hasText(last) && !isCard(last) && !placeholderOf(node) && layoutOf(node)?.lines.length === 1;
  return isLine && isSmallest && last.y > page.heightPx / 2 ? last : undefined;
}

export function isCard({ fill, strokeColor }: NodeInfo): boolean {
  return fill !== undefined || strokeColor !== undefined;
}
