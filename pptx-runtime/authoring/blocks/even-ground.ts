/**
 * Keeps charts and tables off a template's drawings, as they are painted: the file doesn't tell a frame to look at from a
 * panel to write on.
 */
import {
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

/** The colours of neighbouring cells differ by less on one ground, also where it is a gradient. */
const STEP = 32;
/** In shares of a region: with fewer cells on another ground, it only touches one. */
const TOUCHED = 0.05;

/** The part of a region that lies on one ground; the whole region where that leaves too little, as on a photograph. */
export function onEvenGround(slide: RenderSlide, region: BlockRegion, need: RoomNeed, paint: PaintPage): BlockRegion {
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
  if (foreign.length <= TOUCHED * inside.length) return region;
  const [w, h] = [slide.widthPx / columns, slide.heightPx / rows];
  const around = Array.from(cells.keys()).filter((cell) => !isInside(cell));
  // Smaller than the cells, so that their neighbours aren't touched.
  const taken = [...foreign, ...around].map((cell) => {
    const [column, row] = [cell % columns, Math.floor(cell / columns)];
    return { x: (column + 0.25) * w, y: (row + 0.25) * h, w: w / 2, h: h / 2 };
  });
  const part = largestFreeRegion(slide, need, taken);
  return part.w > 0 ? part : region;
}

/** The largest group of cells in which each has a neighbour of nearly its colour. */
function largestGround(cells: readonly Color[], left: Set<number>): ReadonlySet<number> {
  let largest: ReadonlySet<number> = new Set();
  for (const start of left) {
    const group = new Set([start]);
    // A set can grow while it is gone through.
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
