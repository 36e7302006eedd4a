import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { boundsOfFrames, editor } from "../../editor/index.ts";
import { gridStepPx } from "../rulers/ticks.ts";
import { type Guide, type GuideSet, guideSetOf, SNAP_PX, type Surroundings } from "../rules/snapping.ts";
import { stage } from "../store.ts";

/** The maximum distance on the screen at which a line's end sticks to a site. */
export const GLUE_PX = 10;

export const NO_SURROUNDINGS: Surroundings = { guideSets: [], neighbours: [], tolerance: 0 };

/** Finds the lines to which a selection snaps: those of other elements, the slide, and visible guides and grids. */
export function surroundingsOf(slide: RenderSlide, moved = editor.getState().selectedIds): Surroundings {
  const { enteredGroupId, zoom } = editor.getState();
  if (enteredGroupId) return NO_SURROUNDINGS;
  const { guides, showsGuides, showsGrid } = stage.getState();
  const { widthPx: w, heightPx: h } = slide;
  const neighbours = slide.nodes
    .filter((node) => !node.decoration && !node.background && !moved.includes(node.sourceId))
    .map((node) => boundsOfFrames([node.box]));
  const own = (axis: Guide["axis"], length: number) =>
    guides.flatMap((guide) => (guide.axis === axis ? guide.pos * length : []));
  const guideSets: GuideSet[] = [{ x: 0, y: 0, w, h }, ...neighbours].map(guideSetOf);
  if (showsGuides) guideSets.push({ x: own("v", w), y: own("h", h) });
  if (showsGrid) guideSets.push({ x: gridLines(w, gridStepPx(slide)), y: gridLines(h, gridStepPx(slide)) });
  return { guideSets, neighbours, tolerance: SNAP_PX / Math.max(zoom, 0.1) };
}

/** The places of grid lines. They are counted from the middle, as the rulers are. */
export function gridLines(length: number, step: number): number[] {
  const half = Math.floor(length / 2 / step);
  return Array.from({ length: 2 * half + 1 }, (_, index) => length / 2 + (index - half) * step);
}
