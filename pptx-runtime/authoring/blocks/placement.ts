/** Finds the place for a new chart or table on an existing page. */

import { clamp } from "../../../shared/index.ts";
import {
  type BlockRegion,
  bottomOf,
  collectNodeInfos,
  contentArea,
  type FreeRoom,
  findNodeInfo,
  freeRoom,
  likeliestTitle,
  type NodeInfo,
  nodeIndex,
  percent,
  type RoomNeed,
  regionOf,
  rightOf,
  roomAt,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { placeholderOf } from "../habits/page-frame.ts";
import { isTitle } from "../habits/text-places.ts";
import { moveOp, nodeOp, type PageAt, textNodes } from "../node-ops.ts";

const MIN_READABLE = { w: 0.25, h: 0.14 };
const MAX_NEED = { w: 0.7, h: 0.45 };
/** A chart may also have a narrower place, such as one beside a column of text, if it is higher by this factor. */
const TALLER = 1.25;
const PAGE_END = 1.0001;
const REPLACED_TEXT_CHARS = 40;
/** The lowest position at which a title may end, relative to the page's height. */
const TITLE_ZONE = 0.3;

interface BlockPlacement {
  readonly region: BlockRegion;
  /** The element whose place the block takes. */
  readonly replaced?: { readonly id: string; readonly text: string };
  /** Ops that clear the region. They run before the block is built. */
  readonly commands: readonly OpRecord[];
  /** The ids of the text boxes that `commands` make smaller. */
  readonly trimmed?: readonly string[];
}

export interface PlacementRequest {
  readonly region?: BlockRegion;
  readonly replaceElementId?: string;
}

/** The template's content area and the minimum size of the block, which can't be read from the page. */
interface PlacementRoom {
  readonly template?: BlockRegion;
  readonly least?: RoomNeed;
}

/**
 * Returns the place for a block: the given region, that of the element to replace, or the largest empty part of the
 * page's content area.
 */
export function resolveBlockRegion(
  slide: RenderSlide,
  slideIndex: number,
  { region, replaceElementId }: PlacementRequest,
  room: PlacementRoom = {},
): BlockPlacement {
  if (region && replaceElementId) throw new GuidedError("send either region or replaceElementId, not both.");
  if (replaceElementId) return placeOf(slide, slideIndex, replaceElementId);
  if (!region) return freePlace(slide, slideIndex, room);
  const { x, y, w, h } = region;
  const isInside = x >= 0 && y >= 0 && w > 0 && h > 0 && Math.max(rightOf(region), bottomOf(region)) <= PAGE_END;
  if (isInside) return cleared({ slide, slideIndex }, roomAt(slide, region));
  throw new GuidedError("region must be canvas fractions inside the page (0..1).");
}

function placeOf(slide: RenderSlide, slideIndex: number, id: string): BlockPlacement {
  const element = findNodeInfo(collectNodeInfos(slide), id);
  if (!element) throw new GuidedError(`replaceElementId "${id}" is not an element on this page; re-read it.`);
  if (element.locked) throw new GuidedError(`element "${id}" is locked and cannot be replaced.`);
  return {
    region: regionOf(element, slide),
    replaced: { id: element.id, text: element.text.trim().slice(0, REPLACED_TEXT_CHARS) },
    commands: [nodeOp("deleteElement", slideIndex, element, {})],
  };
}

/** The title above a page's content, for templates that don't describe their content area. */
function titleAbove(slide: RenderSlide): NodeInfo | undefined {
  const nodes = nodeIndex(slide);
  const isPlaced = ({ id, y, h }: NodeInfo) =>
    isTitle(placeholderOf(nodes.get(id)) ?? "") && y + h / 2 < slide.heightPx / 2 && h < TITLE_ZONE * slide.heightPx;
  const texts = textNodes(slide);
  const atTop = texts.filter((info) => bottomOf(info) <= TITLE_ZONE * slide.heightPx);
  return texts.find(isPlaced) ?? likeliestTitle(atTop, slide);
}

function startingAt(y: number, area: PxRect): PxRect {
  const top = Math.max(area.y, y);
  return { ...area, y: top, h: bottomOf(area) - top };
}

function freePlace(slide: RenderSlide, slideIndex: number, { template, least: wanted = MIN_READABLE }: PlacementRoom) {
  const area = contentArea(slide, template);
  // The wanted size is limited, since hardly any page has a larger empty area.
  const least = {
    ...wanted,
    w: clamp(wanted.w, MIN_READABLE.w, MAX_NEED.w),
    h: clamp(wanted.h, MIN_READABLE.h, MAX_NEED.h),
  };
  const title = template ? undefined : titleAbove(slide);
  // The space beside a short title is rarely right for a chart, and that above it never.
  const [below, beside] = title ? [startingAt(bottomOf(title), area), startingAt(title.y, area)] : [area, area];
  const rooms = [
    () => freeRoom(slide, below, least),
    () => freeRoom(slide, beside, least),
    () => freeRoom(slide, below, { widest: Number.POSITIVE_INFINITY, ...least }),
    // Tables can't be narrower, since their text needs the width.
    ...(least.widest ? [() => freeRoom(slide, below, { ...least, w: least.w / TALLER, h: least.h * TALLER })] : []),
  ];
  for (const find of rooms) {
    const room = find();
    if (room.region.w > 0) return cleared({ slide, slideIndex }, room);
  }
  const size = ({ w, h }: BlockRegion | RoomNeed) => `${percent(w)}x${percent(h)}`;
  throw new GuidedError(
    `this page has no room for a block: its largest empty area is ${size(freeRoom(slide, area, { w: 0, h: 0 }).region)}, below the ` +
      `${size(least)} a readable one needs. Name the element the block should replace with ` +
      "replaceElementId, make room first (move or shorten what is there) and call again, or choose the place with region.",
  );
}

/**
 * A placement with the ops that clear it: empty placeholders are deleted, and text boxes lose the part that their text
 * doesn't need.
 */
function cleared(page: PageAt, { region, vacant, trimmed }: FreeRoom): BlockPlacement {
  const commands = [
    ...vacant.map((info) => nodeOp("deleteElement", page.slideIndex, info, {})),
    ...trimmed.map(({ box, place }) => moveOp(page, box, place)),
  ];
  return { region, commands, trimmed: trimmed.map(({ box }) => box.id) };
}
