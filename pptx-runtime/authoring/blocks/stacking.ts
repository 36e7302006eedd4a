/** Stacks a page's blocks from the top of its content region. */
import { sumOf } from "../../../shared/index.ts";
import { type BlockRegion, bottomOf } from "../../analysis/index.ts";
import { cardColumns, type PlainBlock } from "./content-block.ts";

/** The gap between blocks and the limits of their height, in fractions of the slide's height. */
const BLOCK_GAP = 0.02;
const MIN_BLOCK_HEIGHT = 0.02;
const MAX_BLOCK_HEIGHT = 0.62;
const MIN_SHRINK = 0.2;
/** The rounding error that sums of fractions may have. */
const ROUNDING = 1e-9;

export interface PlannedBlock {
  readonly block: PlainBlock;
  readonly region: BlockRegion;
}

/**
 * Stacks the blocks. If they are too high, those below the title shrink by the same factor, and blocks at the end that
 * still don't fit are left out.
 */
export function layoutBlocks(blocks: readonly PlainBlock[], region: BlockRegion): PlannedBlock[] {
  const planned: PlannedBlock[] = [];
  let top = region.y;
  const room = () => Math.max(0, bottomOf(region) - top);
  const place = (block: PlainBlock, height: number) => {
    if (room() > ROUNDING) planned.push({ block, region: { ...region, y: top, h: Math.min(height, room()) } });
    top += height + BLOCK_GAP;
  };

  const [first] = blocks;
  if (first && isTitle(first)) place(first, blockHeightFraction(first));
  const rest = blocks.slice(planned.length);
  const shrink = (room() - BLOCK_GAP * (rest.length - 1)) / sumOf(rest.map(blockHeightFraction));
  const factor = Math.max(MIN_SHRINK, Math.min(1, shrink));
  for (const block of rest) place(block, Math.max(MIN_BLOCK_HEIGHT, blockHeightFraction(block) * factor));
  return planned;
}

function isTitle(block: PlainBlock): boolean {
  return block.kind === "text" && block.role === "title";
}

function blockHeightFraction(block: PlainBlock): number {
  switch (block.kind) {
    case "text":
    case "callout":
      return isTitle(block) ? 0.16 : 0.12;
    case "bullets":
      return Math.min(MAX_BLOCK_HEIGHT, 0.1 + 0.075 * block.items.length);
    case "kpi":
      return 0.24;
    case "cards":
      return Math.min(MAX_BLOCK_HEIGHT, 0.16 + 0.2 * Math.ceil(block.items.length / cardColumns(block)));
  }
}
