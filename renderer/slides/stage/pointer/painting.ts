import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { select } from "../../editor/index.ts";
import { caretPlaced, paintFormat } from "../../text/index.ts";
import { clickOrDrag, type Gesture, type Pointer } from "./machine.ts";
import { keepBrowserFromSelecting, selectingText } from "./selecting-text.ts";

/** Uses the format painter. A click paints the element, and a drag the words that it goes across. */
export function painting(press: Pointer, node: RenderNode): Gesture {
  keepBrowserFromSelecting();
  const click = () => {
    select([node.sourceId]);
    return paintFormat();
  };
  const drag = (): Gesture => ({
    ...selectingText(press, node),
    async release() {
      await caretPlaced();
      await paintFormat();
    },
  });
  return clickOrDrag(press, click, drag);
}
