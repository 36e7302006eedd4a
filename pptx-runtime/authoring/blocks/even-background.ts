/**
 * Keeps charts and tables off a template's drawings. These are detected on the painted page, because the file doesn't
 * tell a decorative frame from a panel that is meant for content.
 */
import {
  areaOf,
  type BlockRegion,
  bottomOf,
  largestFreeRegion,
  type PaintPage,
  type RoomNeed,
  rightOf,
  templateOf,
} from "../../analysis/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { CELLS, type Color, colorDistance, paintedCells } from "../habits/painted-room.ts";

/** The maximum colour distance between neighbouring cells of one background, which may be a gradient. */
const STEP = 32;
/** The share of a region's cells that may have another background if avoiding them takes too much of the region. */
const TOUCHED = 0.05;
/** The share of the region that is enough to avoid even small drawings, such as a corner. */
const AMPLE = 0.8;

/**
 * Returns the part of a region that has one background, or the whole region if that part is too small, as on a
 * photograph.
 */
export function evenBackgroundRegion(
  slide: RenderSlide,
  region: BlockRegion,
  need: RoomNeed,
  paint: PaintPage,
): BlockRegion {
  const cells = paintedCells(templateOf(slide), slide, paint);
  if (!cells) return region;
  const { columns, rows } = CELLS;
  const isInside = (cell: number) => {
    const [x, y] = [((cell % columns) + 0.5) / columns, (Math.floor(cell / columns) + 0.5) / rows];
    return x > region.x && x < rightOf(region) && y > region.y && y < bottomOf(region);
  };
  const inside = Array.from(cells.keys()).filter(isInside);
  const ground = largestGround(cells, new Set(inside));
  const foreign = inside.filter((cell) => !ground.has(cell));
  if (foreign.length === 0) return region;
  const [w, h] = [slide.widthPx / columns, slide.heightPx / rows];
  const around = Array.from(cells.keys()).filter((cell) => !isInside(cell));
  // The obstacles are smaller than the cells, so that they don't touch neighbouring cells.
  const taken = [...foreign, ...around].map((cell) => {
    const [column, row] = [cell % columns, Math.floor(cell / columns)];
    return { x: (column + 0.25) * w, y: (row + 0.25) * h, w: w / 2, h: h / 2 };
  });
  const part = largestFreeRegion(slide, need, taken);
  const isWorthIt = foreign.length > TOUCHED * inside.length || areaOf(part) >= AMPLE * areaOf(region);
  return part.w > 0 && isWorthIt ? part : region;
}

/** The largest connected group of cells in which each has nearly the same colour as its neighbour. */
function largestGround(cells: readonly Color[], left: Set<number>): ReadonlySet<number> {
  let largest: ReadonlySet<number> = new Set();
  for (const start of left) {
    const group = new Set([start]);
    // The loop also visits the cells that are added to the set meanwhile.
    for (const cell of group) {
      left.delete(cell);
      const color = cells[cell];
      for (const beside of [cell - 1, cell + 1, cell - CELLS.columns, cell + CELLS.columns]) {
        const other = cells[beside];
        if (color && other && left.has(beside) && colorDistance(color, other) <= STEP) group.add(beside);
      }
    }
    if (group.size > largest.size) largest = group;
  }
  return largest;
}
