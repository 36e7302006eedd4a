/** Where on an existing page a new chart or table goes. */

import {
  type BlockRegion,
  bottomOf,
  collectNodeInfos,
  findNodeInfo,
  largestFreeRegion,
  percent,
  regionOf,
  rightOf,
} from "../../analysis/index.ts";
import type { RenderSlide } from "../../render/index.ts";

const SMALLEST_READABLE = { w: 0.25, h: 0.14 };
const PAGE_END = 1.0001;
const REPLACED_TEXT_CHARS = 40;

export interface BlockPlacement {
  readonly region: BlockRegion;
  /** The element whose place the block takes; the caller deletes it. */
  readonly replaced?: { readonly id: string; readonly text: string };
}

/** The given region, else the place of the given element, else the largest empty area. */
export function resolveBlockRegion(
  slide: RenderSlide,
  { region, replaceElementId }: { readonly region?: BlockRegion; readonly replaceElementId?: string },
): BlockPlacement {
  if (region && replaceElementId) throw new Error("send either region or replaceElementId, not both.");
  if (replaceElementId) return placeOf(slide, replaceElementId);
  if (!region) return { region: freeRegion(slide) };
  const { x, y, w, h } = region;
  if (x >= 0 && y >= 0 && w > 0 && h > 0 && Math.max(rightOf(region), bottomOf(region)) <= PAGE_END) return { region };
  throw new Error("region must be canvas fractions inside the page (0..1).");
}

function placeOf(slide: RenderSlide, id: string): BlockPlacement {
  const element = findNodeInfo(collectNodeInfos(slide), id);
  if (!element) throw new Error(`replaceElementId "${id}" is not an element on this page; re-read it.`);
  if (element.locked) throw new Error(`element "${id}" is locked and cannot be replaced.`);
  return {
    region: regionOf(element, slide),
    replaced: { id: element.id, text: element.text.trim().slice(0, REPLACED_TEXT_CHARS) },
  };
}

function freeRegion(slide: RenderSlide): BlockRegion {
  const free = largestFreeRegion(slide, SMALLEST_READABLE);
  if (free.w > 0) return free;
  const size = ({ w, h }: typeof SMALLEST_READABLE) => `${percent(w)}x${percent(h)}`;
  throw new Error(
    `this page has no room for a block: its largest empty area is ${size(largestFreeRegion(slide))}, below the ` +
      `${size(SMALLEST_READABLE)} a readable one needs. Name the element the block should replace with ` +
      "replaceElementId, or make room first (move or shorten what is there) and call again.",
  );
}
