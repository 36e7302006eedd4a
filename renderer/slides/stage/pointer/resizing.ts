import { isLine, LENGTH_OF, mapFrames } from "../../arrange/index.ts";
import { editor, type Frame, selectedNode } from "../../editor/index.ts";
import { type Grip, handleFrame, matchSizeBoundBox, resized, scaledWith } from "../rules/resizing.ts";
import { AXES, GUIDE_AXIS, type Guide, nearest, type Surroundings } from "../rules/snapping.ts";
import type { Gesture, Pointer } from "./machine.ts";
import { reframing } from "./reframing.ts";
import { surroundingsOf } from "./surroundings.ts";

/** Resizes the selection. Shift keeps the proportions, as a picture's corners always do, and Ctrl keeps the centre. */
export function resizing(press: Pointer, grip: Grip, cursor: string): Gesture | undefined {
  const work = reframing(true);
  if (!work) return undefined;
  const node = selectedNode(editor.getState());
  const start = handleFrame([...work.frames.values()]);
  const surroundings = surroundingsOf(work.slide);
  const isPicture = node?.type === "picture";
  const sizes = node && !isPicture && !isLine(node) ? surroundings.neighbours : [];

  return {
    cursor,
    move(pointer) {
      const keepsRatio = (pointer.shift || isPicture) && grip.x !== 0 && grip.y !== 0;
      const drag = { x: pointer.x - press.x, y: pointer.y - press.y };
      const free = resized(start, grip, drag, { keepsRatio, fromCenter: pointer.mod });
      const snaps = start.rotationDeg === 0 && !keepsRatio && !pointer.mod;
      const { box, ...marks } = snaps ? snapped(free, grip, surroundings, sizes) : { box: free };
      const { x, y, w, h } = box;
      work.show(
        mapFrames(work.frames, (frame) => (node ? { ...frame, x, y, w, h } : scaledWith(frame, start, box))),
        marks,
      );
    },
    release: work.commit,
    leave: work.leave,
  };
}

/** Snaps to a neighbour's size or, if none is near, moves the dragged side to a line. */
function snapped(free: Frame, grip: Grip, { guideSets, tolerance }: Surroundings, sizes: Surroundings["neighbours"]) {
  const matched = matchSizeBoundBox(free, grip, sizes, tolerance);
  const alignments: Guide[] = [];
  const pull = { x: 0, y: 0 };
  for (const axis of AXES) {
    if (grip[axis] === 0 || matched.spacings.some((spacing) => spacing.axis === axis)) continue;
    const side = free[axis] + (grip[axis] > 0 ? free[LENGTH_OF[axis]] : 0);
    const line = nearest(
      guideSets.flatMap((set) => set[axis]),
      (at) => at - side,
      tolerance,
    );
    if (line === undefined) continue;
    pull[axis] = line - side;
    alignments.push({ axis: GUIDE_AXIS[axis], pos: line });
  }
  return { box: resized(matched.box, grip, pull), spacings: matched.spacings, alignments };
}
