/** Calculates the new frame while one of its handles is dragged. */
import type { PxRect } from "../../../../pptx-runtime/render/portable.ts";
import { ownGrowth } from "../../../../shared/index.ts";
import { type Axis, LENGTH_OF } from "../../arrange/index.ts";
import { boundsOfFrames, centerOf, type Frame, type Point, rotated } from "../../editor/index.ts";
import { AXES, nearest, OTHER_AXIS, type Spacing } from "./snapping.ts";

/** The side that is dragged on each axis: −1 for the left or top, 1 for the right or bottom, 0 for neither. */
export type Grip = Point;

const MIN_SIZE_PX = 1;
const SAME_LENGTH_PX = 0.5;

/** The frame that carries the handles: an element's own, or the upright one around several. Flips don't move them. */
export function handleFrame(frames: readonly Frame[]): Frame {
  const [only] = frames;
  const frame = only && frames.length === 1 ? only : { ...boundsOfFrames(frames), rotationDeg: 0 };
  return { ...frame, flipH: false, flipV: false };
}

export function resized(frame: Frame, grip: Grip, drag: Point, { keepsRatio = false, fromCenter = false } = {}): Frame {
  const own = rotated(drag, -frame.rotationDeg);
  const pulled = (length: number, by: number) =>
    by === 0 ? length : Math.max(MIN_SIZE_PX, length + by * (fromCenter ? 2 : 1));
  let [w, h] = [pulled(frame.w, grip.x * own.x), pulled(frame.h, grip.y * own.y)];
  if (keepsRatio && grip.x !== 0 && grip.y !== 0 && frame.w > 0 && frame.h > 0) {
    const scale = Math.max(w / frame.w, h / frame.h);
    [w, h] = [frame.w * scale, frame.h * scale];
  }
  const share = fromCenter ? 0 : 0.5;
  const shift = rotated({ x: grip.x * (w - frame.w) * share, y: grip.y * (h - frame.h) * share }, frame.rotationDeg);
  const center = centerOf(frame);
  return { ...frame, x: center.x + shift.x - w / 2, y: center.y + shift.y - h / 2, w, h };
}

/** The new frame of one of several elements, when the rectangle around them all changes. */
export function scaledWith(frame: Frame, from: PxRect, to: PxRect): Frame {
  const [scaleX, scaleY] = [from.w ? to.w / from.w : 1, from.h ? to.h / from.h : 1];
  const [growthW, growthH] = ownGrowth(frame.rotationDeg, scaleX, scaleY);
  const [w, h] = [frame.w * growthW, frame.h * growthH];
  const { x, y } = centerOf(frame);
  return { ...frame, x: to.x + (x - from.x) * scaleX - w / 2, y: to.y + (y - from.y) * scaleY - h / 2, w, h };
}

export function rotatedAround(frame: Frame, pivot: Point, degrees: number): Frame {
  const center = centerOf(frame);
  const arm = rotated({ x: center.x - pivot.x, y: center.y - pivot.y }, degrees);
  const [x, y] = [pivot.x + arm.x - frame.w / 2, pivot.y + arm.y - frame.h / 2];
  return { ...frame, x, y, rotationDeg: frame.rotationDeg + degrees };
}

/** Gives a dragged side the length of a neighbour's, and points out all neighbours of that length. */
export function matchSizeBoundBox(frame: Frame, grip: Grip, neighbours: readonly PxRect[], tolerance: number) {
  let box = frame;
  const matches: [PxRect | undefined, Axis][] = [];
  for (const axis of AXES) {
    const side = LENGTH_OF[axis];
    const length = nearest(neighbours, (other) => other[side] - frame[side], tolerance)?.[side];
    if (grip[axis] === 0 || !length) continue;
    box = { ...box, [side]: length, [axis]: frame[axis] + (grip[axis] < 0 ? frame[side] - length : 0) };
    const alike = neighbours.filter((other) => Math.abs(other[side] - length) <= SAME_LENGTH_PX);
    for (const rect of [undefined, ...alike]) matches.push([rect, axis]);
  }
  const spacings = matches.map(([rect = box, axis]): Spacing => {
    const across = rect[OTHER_AXIS[axis]] + rect[LENGTH_OF[OTHER_AXIS[axis]]] + 2 * tolerance;
    return { axis, from: rect[axis], to: rect[axis] + rect[LENGTH_OF[axis]], across };
  });
  return { box, spacings };
}
