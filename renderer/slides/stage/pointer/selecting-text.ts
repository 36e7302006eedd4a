import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { selectUpTo } from "../../text/index.ts";
import { startTyping } from "../typing.ts";
import type { Gesture, Pointer } from "./machine.ts";

/**
 * Keeps the browser from selecting by itself in the editor that opens under the pointer. It must be called during the
 * press.
 */
export function keepBrowserFromSelecting(): void {
  window.addEventListener("mousedown", (event) => event.preventDefault(), { capture: true, once: true });
}

export function selectingText(press: Pointer, node: RenderNode): Gesture {
  startTyping(node, press);
  return { cursor: "text", move: (pointer) => selectUpTo(pointer, press), release() {} };
}
