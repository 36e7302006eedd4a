import { RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import { mapFrames } from "../../arrange/index.ts";
import { centerOf, type Point } from "../../editor/index.ts";
import { ROTATE_CURSOR } from "../overlay/cursors.ts";
import { handleFrame, rotatedAround } from "../rules/resizing.ts";
import type { Gesture, Pointer } from "./machine.ts";
import { reframing } from "./reframing.ts";

const SHIFT_STEP_DEG = 15;
/** How close to a quarter turn the rotation has to be to snap to that. */
const QUARTER_PULL_DEG = 3;

export function rotating(press: Pointer): Gesture | undefined {
  const work = reframing();
  if (!work) return undefined;
  const start = handleFrame([...work.frames.values()]);
  const pivot = centerOf(start);
  const bearing = ({ x, y }: Point) => Math.atan2(y - pivot.y, x - pivot.x) / RADIANS_PER_DEGREE;

  return {
    cursor: ROTATE_CURSOR,
    move(pointer) {
      const free = start.rotationDeg + bearing(pointer) - bearing(press);
      const toNearest = (step: number) => Math.round(free / step) * step;
      const step = pointer.shift ? SHIFT_STEP_DEG : Math.abs(toNearest(90) - free) <= QUARTER_PULL_DEG ? 90 : 1;
      const degrees = ((toNearest(step) % 360) + 360) % 360;
      const frames = mapFrames(work.frames, (frame) => rotatedAround(frame, pivot, degrees - start.rotationDeg));
      work.show(frames, { note: { at: pointer, text: `${degrees}°` } });
    },
    release: work.commit,
    leave: work.leave,
  };
}
