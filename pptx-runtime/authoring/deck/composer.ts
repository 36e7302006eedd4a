/**
 * Composes a whole deck from a single plan: each page gets the background of its role, and its blocks in the template's
 * content region.
 */

import { z } from "zod";
import type { BlockRegion, PageStyle } from "../../analysis/index.ts";
import type { SlideSize } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import type { ContentBlock, PlainBlock } from "../blocks/content-block.ts";
import { buildContentBlockOps } from "../blocks/content-ops.ts";
import { layoutBlocks, type PlannedBlock } from "../blocks/stacking.ts";
import {
  type BackgroundStep,
  backgroundFor,
  type CanvasBox,
  type DeckCanvas,
  type RoleBackgrounds,
} from "./role-backgrounds.ts";

/** In pixels of the template's canvas. */
export const contentRegionInputSchema = z.object({
  x: z.number(),
  y: z.number(),
  cx: z.number().positive(),
  cy: z.number().positive(),
});

interface DeckPlan {
  readonly pages: readonly { readonly role: string; readonly blocks: readonly PlainBlock[] }[];
  readonly roleBackgrounds?: RoleBackgrounds;
}

interface DroppedBlock {
  /** The block's index in the page's plan. */
  readonly blockIndex: number;
  readonly kind: ContentBlock["kind"];
}

export interface PlannedPage {
  readonly role: string;
  /** A "chrome" page has no background of its own, and keeps that of the template page it was copied from. */
  readonly placement: "bookend" | "chrome";
  readonly background: BackgroundStep[];
  readonly blocks: PlannedBlock[];
  /** The blocks that found no room. The agent must be told, or it takes the page for complete. */
  readonly droppedBlocks: DroppedBlock[];
}

export function contentRegionFraction({ x, y, cx, cy }: CanvasBox, { width, height }: DeckCanvas): BlockRegion {
  if (width <= 0 || height <= 0) throw new GuidedError("canvas must have positive size.");
  return { x: x / width, y: y / height, w: cx / width, h: cy / height };
}

export function planDeck(
  { pages, roleBackgrounds }: DeckPlan,
  { contentRegion }: { readonly contentRegion: BlockRegion },
): PlannedPage[] {
  return pages.map(({ role, blocks: wanted }) => {
    const background = backgroundFor(role, roleBackgrounds);
    const blocks = layoutBlocks(wanted, contentRegion);
    const droppedBlocks = wanted.map(({ kind }, blockIndex) => ({ blockIndex, kind })).slice(blocks.length);
    return { role, placement: background.length > 0 ? "bookend" : "chrome", background, blocks, droppedBlocks };
  });
}

/** The content's ops, in EMU and points. */
export function plannedContentOps(
  slideIndex: number,
  page: PlannedPage,
  size: SlideSize,
  style: PageStyle,
): OpRecord[] {
  return page.blocks.flatMap(({ block, region }) => buildContentBlockOps({ size, slideIndex, region, style }, block));
}
