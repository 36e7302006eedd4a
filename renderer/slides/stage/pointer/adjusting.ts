import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../../shared/index.ts";
import { api, editSlideAhead, groupIdOf, isShape, updateNode } from "../../editor/index.ts";
import { adjustedShape, type PlacedHandle } from "../adjust/adjusted-shape.ts";
import type { Adjust } from "../adjust/handle.ts";
import { slideNow, stage } from "../store.ts";
import type { Gesture, Pointer } from "./machine.ts";

export function adjusting(press: Pointer, sourceId: string, handle: PlacedHandle): Gesture {
  const adjustAt = ({ x, y }: Pointer) =>
    handle.adjustAt({ x: handle.at.x + x - press.x, y: handle.at.y + y - press.y });
  const drawn = (slide: RenderSlide, adjust: Adjust) =>
    updateNode(slide, sourceId, (node) => (isShape(node) ? adjustedShape(node, adjust) : node));
  return {
    move(pointer) {
      const slide = slideNow();
      if (slide) stage.setState({ draft: drawn(slide, adjustAt(pointer)) });
    },
    release(pointer) {
      const [slide, adjust] = [slideNow(), adjustAt(pointer)];
      const request = { sourceId, adjust, ...compact({ groupId: groupIdOf(slide, sourceId) }) };
      return (
        slide && editSlideAhead(drawn(slide, adjust), (slideIndex) => api.setShapeAdjust({ slideIndex, ...request }))
      );
    },
  };
}
