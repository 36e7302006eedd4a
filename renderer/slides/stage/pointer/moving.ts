import { duplicateElements, shifted } from "../../arrange/index.ts";
import { boundsOfFrames, editor } from "../../editor/index.ts";
import { AXES, snapMove } from "../rules/snapping.ts";
import type { Gesture, Pointer } from "./machine.ts";
import { reframing } from "./reframing.ts";
import { NO_SURROUNDINGS, surroundingsOf } from "./surroundings.ts";

/** Shift keeps to one axis, Ctrl lets go of the snapping, and Alt leaves the element where it was and moves a copy. */
export function moving(press: Pointer): Gesture | undefined {
  const work = reframing();
  if (!work) return undefined;
  const { selectedIds, enteredGroupId, master } = editor.getState();
  const mayCopy = selectedIds.length === 1 && !enteredGroupId && !master;
  const bounds = boundsOfFrames([...work.frames.values()]);
  const surroundings = surroundingsOf(work.slide);
  let [dx, dy, isCopying] = [0, 0, false];

  return {
    get cursor() {
      return isCopying ? "copy" : "move";
    },
    move(pointer) {
      const drag = { x: pointer.x - press.x, y: pointer.y - press.y };
      const lead = Math.abs(drag.x) > Math.abs(drag.y) ? "x" : "y";
      if (pointer.shift) drag[lead === "x" ? "y" : "x"] = 0;
      const rect = { ...bounds, x: bounds.x + drag.x, y: bounds.y + drag.y };
      const snap = snapMove(rect, pointer.mod ? NO_SURROUNDINGS : surroundings, pointer.shift ? [lead] : AXES);
      [dx, dy, isCopying] = [drag.x + snap.dx, drag.y + snap.dy, mayCopy && pointer.alt];
      work.show(shifted(work.frames, dx, dy), snap, isCopying);
    },
    release: () => (isCopying ? duplicateElements(selectedIds, dx, dy) : work.commit()),
    leave: work.leave,
  };
}
