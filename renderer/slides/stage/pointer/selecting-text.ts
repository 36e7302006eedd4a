import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { selectUpTo } from "../../text/index.ts";
import { startTyping } from "../typing.ts";
import type { Gesture, Pointer } from "./machine.ts";

/** To be called with the press. It would select of its own accord, in the editor that opens under the pointer. */
export function keepBrowserFromSelecting(): void {
  window.addEventListener("mousedown", (event) => event.preventDefault(), { capture: true, once: true });
}

export function selectingText(press: Pointer, node: RenderNode): Gesture {
  startTyping(node, press);
  return { cursor: "text", move: (pointer) => selectUpTo(pointer, press), release() {} };
}
