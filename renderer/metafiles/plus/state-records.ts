import { RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import { type ClipRegion, COMBINE_MODES, combineClipRegions, mapClip } from "../clip.ts";
import { chain, IDENTITY, type Matrix, readMatrix, rotation, scaling, translation } from "../matrix.ts";
import { rectangle } from "../outline.ts";
import type { Reader } from "../reader.ts";
import {
  clipOf,
  type Graphics,
  objectAt,
  type PlusState,
  type PlusSteps,
  pixelsPerUnit,
  worldToCanvas,
} from "./graphics.ts";
import { PLUS } from "./record-types.ts";
import { readRect } from "./values.ts";

const APPENDS = 0x2000;

function change(graphics: Graphics, changes: Partial<PlusState>): void {
  graphics.state = { ...graphics.state, ...changes };
}

function transforming(read: (data: Reader) => Matrix): PlusSteps[number] {
  return (graphics, data, flags) => {
    const [matrix, { world }] = [read(data), graphics.state];
    change(graphics, { world: flags & APPENDS ? chain(world, matrix) : chain(matrix, world) });
  };
}

/** `region` is in world units. */
function combineClip(graphics: Graphics, flags: number, region: ClipRegion): void {
  const mode = COMBINE_MODES[(flags >> 8) & 0xf];
  if (mode)
    change(graphics, { clip: combineClipRegions(graphics.state.clip, mapClip(worldToCanvas(graphics), region), mode) });
}

/** Begins a container. It has a new state, but the present transform and clip continue to apply to all of it. */
function beginContainer(graphics: Graphics, id: number, inner: Matrix): void {
  graphics.saved.set(id, graphics.state);
  const outer = chain(inner, worldToCanvas(graphics));
  graphics.state = { world: IDENTITY, pageScale: 1, clip: undefined, outer, outerClip: clipOf(graphics) };
}

function restore(graphics: Graphics, data: Reader): void {
  graphics.state = graphics.saved.get(data.u32()) ?? graphics.state;
}

export const STATE_STEPS: PlusSteps = {
  [PLUS.Save]: ({ saved, state }, data) => saved.set(data.u32(), state),
  [PLUS.Restore]: restore,
  [PLUS.EndContainer]: restore,
  [PLUS.BeginContainerNoParams]: (graphics, data) => beginContainer(graphics, data.u32(), IDENTITY),
  [PLUS.BeginContainer](graphics, data) {
    const [to, from] = [readRect(data), readRect(data)];
    const fit = scaling(to.w / (from.w || 1), to.h / (from.h || 1));
    beginContainer(graphics, data.u32(), chain(translation(-from.x, -from.y), fit, translation(to.x, to.y)));
  },
  [PLUS.SetWorldTransform]: (graphics, data) => change(graphics, { world: readMatrix(data) }),
  [PLUS.ResetWorldTransform]: (graphics) => change(graphics, { world: IDENTITY }),
  [PLUS.MultiplyWorldTransform]: transforming(readMatrix),
  [PLUS.TranslateWorldTransform]: transforming((data) => translation(data.f32(), data.f32())),
  [PLUS.ScaleWorldTransform]: transforming((data) => scaling(data.f32(), data.f32())),
  [PLUS.RotateWorldTransform]: transforming((data) => rotation(data.f32() * RADIANS_PER_DEGREE)),
  [PLUS.SetPageTransform]: (graphics, data, flags) =>
    change(graphics, { pageScale: data.f32() * pixelsPerUnit(graphics, flags & 0xff) }),
  [PLUS.ResetClip]: (graphics) => change(graphics, { clip: undefined }),
  [PLUS.SetClipRect]: (graphics, data, flags) =>
    combineClip(graphics, flags, [{ outline: rectangle(readRect(data)), fillRule: "evenodd" }]),
  [PLUS.SetClipPath](graphics, _, flags) {
    const path = objectAt(graphics, flags, "plus-path");
    if (path) combineClip(graphics, flags, [{ outline: path.outline, fillRule: "evenodd" }]);
  },
  [PLUS.SetClipRegion](graphics, _, flags) {
    const object = objectAt(graphics, flags, "plus-region");
    if (object) combineClip(graphics, flags, object.region);
  },
};
