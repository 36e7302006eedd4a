import { editor } from "../../editor/index.ts";
import { insertShape } from "../insert/insert-shape.ts";
import { defaultSize, drawnInsertRect, isLineKind, withProjectedNode } from "../insert/new-shape.ts";
import { sitesAround } from "../rules/connectors.ts";
import { slideNow, stage } from "../store.ts";
import { clickOrDrag, type Gesture, hasLeft, type Pointer } from "./machine.ts";
import { GLUE_PX } from "./surroundings.ts";

/** The smallest text box. Even if it is drawn as a mere stroke, it is one line high. */
const MIN_TEXT_BOX = { w: 24, h: 30 };

/** Inserts a shape. A click gives it its kind's own size, and a drag the drawn one. The tool is put down after that. */
export function inserting(kind: string, press: Pointer): Gesture {
  const around = (pointer: Pointer) => {
    const slide = slideNow();
    return slide && isLineKind(kind) ? sitesAround(slide, pointer, GLUE_PX / pointer.zoom) : undefined;
  };
  const start = around(press)?.gluedTo;
  const from = start ?? press;

  function drawnTo(pointer: Pointer) {
    const marks = around(pointer);
    const end = marks?.gluedTo;
    return { marks, end, rect: drawnInsertRect(kind, from, end ?? pointer, pointer.shift && !end) };
  }

  const insert: typeof insertShape = (...request) => {
    editor.setState({ tool: { kind: "select" } });
    return insertShape(...request);
  };

  const click = () => insert(kind, { x: from.x, y: from.y, ...defaultSize(kind) }, { start });
  const drag: Gesture = {
    cursor: "crosshair",
    move(pointer) {
      const slide = slideNow();
      const { marks = {}, rect } = drawnTo(pointer);
      if (kind === "textbox") stage.setState({ marks: { marquee: rect } });
      else if (slide) stage.setState({ marks, draft: withProjectedNode(slide, "drawn", kind, rect) });
    },
    release(pointer) {
      // If a drag ends where it began, its shape would be too small to see.
      if (!hasLeft(press, pointer)) return click();
      const { rect, end } = drawnTo(pointer);
      const least = kind === "textbox" ? MIN_TEXT_BOX : rect;
      return insert(kind, { ...rect, w: Math.max(rect.w, least.w), h: Math.max(rect.h, least.h) }, { start, end });
    },
  };
  return clickOrDrag(press, click, () => drag);
}
