/** Where on an existing page a new chart or table goes. */

import {
  type BlockRegion,
  bottomOf,
  collectNodeInfos,
  contentArea,
  findNodeInfo,
  freeRoom,
  percent,
  regionOf,
  rightOf,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { moveOp, nodeOp } from "../node-ops.ts";

const SMALLEST_READABLE = { w: 0.25, h: 0.14 };
const PAGE_END = 1.0001;
const REPLACED_TEXT_CHARS = 40;

interface BlockPlacement {
  readonly region: BlockRegion;
  /** The element whose place the block takes. */
  readonly replaced?: { readonly id: string; readonly text: string };
  /** What makes the place free, to be run before the block is built. */
  readonly commands: readonly OpRecord[];
}

interface PlacementRequest {
  readonly region?: BlockRegion;
  readonly replaceElementId?: string;
}

/** What the page has besides what is seen: the template's place for content, and how low the block may become. */
interface PlacementRoom {
  readonly template?: BlockRegion;
  readonly leastHeight?: number;
}

/** The given region, else the place of the given element, else the largest empty part of the page's place for content. */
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
  if (isInside) return { region, commands: [] };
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

function freePlace(slide: RenderSlide, slideIndex: number, { template, leastHeight = 0 }: PlacementRoom) {
  const area = contentArea(slide, template);
  const least = { w: SMALLEST_READABLE.w, h: Math.max(SMALLEST_READABLE.h, leastHeight) };
  const { region, vacant, trimmed } = freeRoom(slide, area, least);
  if (region.w > 0) {
    const commands = [
      ...vacant.map((info) => nodeOp("deleteElement", slideIndex, info, {})),
      ...trimmed.map(({ box, w, h }) => moveOp({ slide, slideIndex }, box, { w, h })),
    ];
    return { region, commands };
  }
  const size = ({ w, h }: typeof least) => `${percent(w)}x${percent(h)}`;
  throw new GuidedError(
    `this page has no room for a block: its largest empty area is ${size(freeRoom(slide, area, { w: 0, h: 0 }).region)}, below the ` +
      `${size(least)} a readable one needs. Name the element the block should replace with ` +
      "replaceElementId, or make room first (move or shorten what is there) and call again.",
  );
}
