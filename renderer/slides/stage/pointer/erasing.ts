import { deleteElements } from "../../arrange/index.ts";
import { inkTraces, isRubbed } from "../../ink/index.ts";
import { slideNow, stage } from "../store.ts";
import type { Gesture, Pointer } from "./machine.ts";

const RADIUS_SCREEN_PX = 6;

/** Erases strokes. They vanish as they are touched, and are deleted together at the end. */
export function erasing(press: Pointer): Gesture {
  const traces = inkTraces(slideNow()?.nodes ?? []);
  const rubbed = new Set<string>();
  let last = press;

  function move(pointer: Pointer): void {
    const touched = traces.filter(
      (trace) => !rubbed.has(trace.sourceId) && isRubbed(trace, last, pointer, RADIUS_SCREEN_PX / pointer.zoom),
    );
    last = pointer;
    const slide = slideNow();
    if (!slide || touched.length === 0) return;
    for (const { sourceId } of touched) rubbed.add(sourceId);
    const nodes = slide.nodes.filter((node) => node.decoration || !rubbed.has(node.sourceId));
    stage.setState({ draft: { ...slide, nodes } });
  }

  move(press);
  return { cursor: "crosshair", move, release: () => deleteElements([...rubbed]) };
}
