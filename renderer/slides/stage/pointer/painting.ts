import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { select } from "../../editor/index.ts";
import { caretPlaced, paintFormat, selectUpTo } from "../../text/index.ts";
import { startTyping } from "../typing.ts";
import { clickOrDrag, type Gesture, type Pointer } from "./machine.ts";

/** With the format painter in hand, a click paints the element, and a drag the words that it goes across. */
export function painting(press: Pointer, node: RenderNode): Gesture {
  // The browser would select text of its own accord, in the editor that opens under the pointer.
  window.addEventListener("mousedown", (event) => event.preventDefault(), { capture: true, once: true });
  const click = () => {
    select([node.sourceId]);
    return paintFormat();
  };
  const drag = (): Gesture => {
    startTyping(node, press);
    return {
      cursor: "text",
      move: (pointer) => selectUpTo(pointer, press),
      async release() {
        await caretPlaced();
        await paintFormat();
      },
    };
  };
  return clickOrDrag(press, click, drag);
}
