import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { clamp } from "../../../../shared/index.ts";
import { formatOffset } from "../rulers/ticks.ts";
import type { Guide } from "../rules/snapping.ts";
import { stage } from "../store.ts";
import type { Gesture, Pointer } from "./machine.ts";

/** How far outside the slide a guide has to be released to be removed. */
const REMOVAL_SCREEN_PX = 24;

/** Drags a guide. An index past the last one makes a new guide. */
export function draggingGuide(slide: RenderSlide, axis: Guide["axis"], index: number): Gesture {
  const { widthPx, heightPx } = slide;
  const before = stage.getState().guides;
  const length = axis === "v" ? widthPx : heightPx;
  const posOf = ({ x, y }: Pointer) => clamp((axis === "v" ? x : y) / length, 0, 1);
  const placed = (pointer: Pointer) => before.toSpliced(index, 1, { axis, pos: posOf(pointer) });
  return {
    cursor: axis === "v" ? "col-resize" : "row-resize",
    move(pointer) {
      const text = formatOffset((posOf(pointer) - 0.5) * length, slide);
      stage.setState({ guides: placed(pointer), showsGuides: true, marks: { note: { at: pointer, text } } });
    },
    release(pointer) {
      const { x, y, zoom } = pointer;
      const isOutside = Math.max(-x, -y, x - widthPx, y - heightPx) * zoom > REMOVAL_SCREEN_PX;
      stage.setState({ guides: isOutside ? before.toSpliced(index, 1) : placed(pointer) });
    },
    leave: () => stage.setState({ guides: before }),
  };
}
