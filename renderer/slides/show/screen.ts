/** What a show's screen shows, in the presenter's page and the audience's alike. */
import { createStore } from "zustand";
import type { ShowInkEvent, ShowSyncState } from "../../../pptx-runtime/src/shared/index.ts";
import { computeAnimationStates } from "../animations/index.ts";
import type { Point } from "../editor/index.ts";
import type { Passage, Side } from "../transitions/index.ts";
import type { Scene } from "./scenes.ts";

/** `played` steps of slide `idx` are over, and the next may be `playing`. While it is `fresh`, its transition runs. */
export type Position = ShowSyncState;

interface Screen {
  readonly shown: { readonly scene: Scene; readonly position: Position; readonly passage: Passage | undefined } | null;
  /** Ink and laser are in fractions of the slide. */
  readonly strokes: readonly { readonly color: string; readonly points: readonly Point[] }[];
  readonly laser: Point | null;
}

export const EMPTY_SCREEN: Screen = { shown: null, strokes: [], laser: null };
export const screen = createStore<Screen>(() => EMPTY_SCREEN);

/** A laser event for this point, beside the slide, puts the laser out. */
export const LASER_OFF = { type: "laser", x: -1, y: -1 } as const;

export function display(scene: Scene, position: Position): void {
  const before = screen.getState().shown;
  let passage = position.fresh ? before?.passage : undefined;
  if (position.fresh && scene.transition !== "none" && before?.scene.index !== scene.index) {
    const from = before ? sideOf(before.scene, before.position.played) : undefined;
    passage = { kind: scene.transition, from, to: sideOf(scene, 0), seed: scene.index };
  }
  screen.setState({ shown: { scene, position, passage } });
}

function sideOf({ slide, steps, shapeKeys }: Scene, played: number): Side {
  return { slide, shapeKeys, states: computeAnimationStates(steps, played, undefined, slide.heightPx, slide.widthPx) };
}

export function displayInk(event: ShowInkEvent): void {
  screen.setState(({ strokes }) => {
    if (event.type === "clear") return { strokes: [], laser: null };
    const point = { x: event.x, y: event.y };
    if (event.type === "laser") return { laser: event.x === LASER_OFF.x ? null : point };
    if (event.type === "stroke-start") return { strokes: [...strokes, { color: event.color, points: [point] }] };
    const last = strokes.at(-1);
    return last ? { strokes: strokes.with(-1, { ...last, points: [...last.points, point] }) } : {};
  });
}
