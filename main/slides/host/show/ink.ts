/** Stores what the presenter has drawn, so that an audience can get all of it at any time. */
import type { ShowInkEvent } from "../../../../pptx-runtime/contract/index.ts";

const MAX_STROKE_POINTS = 4096;
const MAX_STROKES = 256;
const MAX_POINTS = 262_144;

export class ShowInk {
  strokes: { color: string; points: { x: number; y: number }[] }[] = [];
  laser: Extract<ShowInkEvent, { type: "laser" }> | undefined;
  #pointCount = 0;

  /** Stores an event. Returns what has to be sent to the audience. */
  take(event: ShowInkEvent): "event" | "snapshot" | "nothing" {
    if (event.type === "laser") {
      this.laser = event;
      return "event";
    }
    if (event.type === "clear") {
      this.strokes = [];
      this.laser = undefined;
      this.#pointCount = 0;
      return "snapshot";
    }
    if (event.type === "stroke-start") {
      // The snapshot's format doesn't allow a stroke without a colour.
      if (!event.color) return "nothing";
      this.strokes.push({ color: event.color, points: [] });
    }
    const points = this.strokes.at(-1)?.points;
    if (!points || points.length >= MAX_STROKE_POINTS) return "nothing";
    points.push({ x: event.x, y: event.y });
    this.#pointCount++;
    return this.#evict() || event.type === "stroke-start" ? "snapshot" : "event";
  }

  #evict(): boolean {
    const before = this.strokes.length;
    while (this.strokes.length > MAX_STROKES || this.#pointCount > MAX_POINTS) {
      this.#pointCount -= this.strokes.shift()?.points.length ?? 0;
    }
    return this.strokes.length < before;
  }
}
