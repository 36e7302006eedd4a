import type { Point } from "../../editor/index.ts";
import { addStroke, ink, type Pen } from "../../ink/index.ts";
import type { Gesture, Pointer } from "./machine.ts";

/** Draws a stroke. With Shift, it is a straight line. */
export function inking(tool: Pen, press: Pointer): Gesture {
  let points: readonly Point[] = [press];
  const stroke = () => ({ tool, ...ink.getState()[tool], points });
  ink.setState({ drawing: stroke() });
  return {
    cursor: "crosshair",
    move(pointer) {
      points = pointer.shift ? [press, pointer] : [...points, pointer];
      ink.setState({ drawing: stroke() });
    },
    release: () => addStroke(stroke()),
    leave: () => ink.setState({ drawing: null }),
  };
}
