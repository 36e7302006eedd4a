import { duplicateElements, shifted } from "../../arrange/index.ts";
import { boundsOfFrames, editor } from "../../editor/index.ts";
import { AXES, snapMove } from "../rules/snapping.ts";
import type { Gesture, Pointer } from "./machine.ts";
import { reframing } from "./reframing.ts";
import { NO_SURROUNDINGS, surroundingsOf } from "./surroundings.ts";

/**
 * Moves the selection. Shift keeps it on one axis, and Cmd turns the snapping off. With Ctrl, the elements stay where
 * they are and copies move. Alt does the same for a single element.
 */
export function moving(press: Pointer): Gesture | undefined {
  const work = reframing();
  if (!work) return undefined;
  const { selectedIds, enteredGroupId, master } = editor.getState();
  const copies = ({ ctrl, alt }: Pointer) => !enteredGroupId && !master && (ctrl || (alt && selectedIds.length === 1));
  const bounds = boundsOfFrames([...work.frames.values()]);
  const surroundings = surroundingsOf(work.slide);
  // Copies also snap to the elements that they are made of.
  const aroundCopies = surroundingsOf(work.slide, []);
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
      isCopying = copies(pointer);
      const around = isCopying ? aroundCopies : pointer.mod ? NO_SURROUNDINGS : surroundings;
      const snap = snapMove(rect, around, pointer.shift ? [lead] : AXES);
      [dx, dy] = [drag.x + snap.dx, drag.y + snap.dy];
      work.show(shifted(work.frames, dx, dy), snap, isCopying);
    },
    release: () => (isCopying ? duplicateElements(selectedIds, dx, dy) : work.commit()),
    leave: work.leave,
  };
}
