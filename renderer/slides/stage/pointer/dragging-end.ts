import type { RenderSlide, ShapeRenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { api, editSlideAhead, FIT_WIDTH, updateNode } from "../../editor/index.ts";
import { endsOf, glueOf, lineBetween, sitesAround, snappedTo45Degrees } from "../rules/connectors.ts";
import { slideNow, stage } from "../store.ts";
import type { Gesture, Pointer } from "./machine.ts";
import { GLUE_PX } from "./surroundings.ts";

/** Drags one end of a line. The end sticks to the site on which it is released, and comes loose anywhere else. */
export function draggingEnd(line: ShapeRenderNode, side: "start" | "end"): Gesture {
  const { sourceId } = line;
  const fixed = endsOf(line)[side === "start" ? 1 : 0];

  function outcome(slide: RenderSlide, pointer: Pointer) {
    const marks = sitesAround(slide, pointer, GLUE_PX / pointer.zoom);
    const held = marks.gluedTo ?? (pointer.shift ? snappedTo45Degrees(fixed, pointer) : pointer);
    const [from, to] = side === "start" ? [held, fixed] : [fixed, held];
    return { from, to, marks, draft: updateNode(slide, sourceId, () => lineBetween(line, from, to)) };
  }

  return {
    cursor: "crosshair",
    move(pointer) {
      const slide = slideNow();
      if (!slide) return;
      const { draft, marks } = outcome(slide, pointer);
      stage.setState({ draft, marks });
    },
    async release(pointer) {
      const slide = slideNow();
      if (!slide) return;
      const { from, to, marks, draft } = outcome(slide, pointer);
      const ends = { x1Px: from.x, y1Px: from.y, x2Px: to.x, y2Px: to.y, [side]: glueOf(marks.gluedTo) };
      await editSlideAhead(draft, (slideIndex) =>
        api.editConnectorEndpoints({ slideIndex, sourceId, ...ends, ...FIT_WIDTH }),
      );
    },
  };
}
