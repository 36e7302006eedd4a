/** Aligns and distributes frames by the upright rectangles around them. */
import type { PxRect } from "../../../pptx-runtime/render/portable.ts";
import { sumOf } from "../../../shared/index.ts";
import { boundsOfFrames } from "../editor/index.ts";
import { type Frames, mapFrames } from "./reframe.ts";

export type Axis = "x" | "y";

export const LENGTH_OF = { x: "w", y: "h" } as const;

/**
 * Aligns frames on one axis. `share` is 0 for the start, 0.5 for the middle and 1 for the end. A single frame is
 * aligned on the page.
 */
export function aligned(frames: Frames, page: PxRect, axis: Axis, share: number): Frames {
  const lineOf = (rect: PxRect) => rect[axis] + share * rect[LENGTH_OF[axis]];
  const line = lineOf(frames.size === 1 ? page : boundsOfFrames([...frames.values()]));
  return mapFrames(frames, (frame) => ({ ...frame, [axis]: frame[axis] + line - lineOf(boundsOfFrames([frame])) }));
}

/** Distributes frames with equal gaps, in the room that they take now. */
export function distributed(frames: Frames, axis: Axis): Frames {
  const length = LENGTH_OF[axis];
  const whole = boundsOfFrames([...frames.values()]);
  const items = Array.from(frames, ([id, frame]) => ({ id, frame, rect: boundsOfFrames([frame]) }));
  items.sort((a, b) => a.rect[axis] - b.rect[axis]);
  const gap = (whole[length] - sumOf(items.map(({ rect }) => rect[length]))) / (items.length - 1);
  let next = whole[axis];
  return new Map(
    items.map(({ id, frame, rect }) => {
      const start = next;
      next += rect[length] + gap;
      return [id, { ...frame, [axis]: frame[axis] + start - rect[axis] }];
    }),
  );
}
