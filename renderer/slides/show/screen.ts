/** The state of a show's screen, in the presenter's page and the audience's alike. */
import { createStore } from "zustand";
import type { ShowInkEvent, ShowSyncState } from "../../../pptx-runtime/contract/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { computeAnimationStates } from "../animations/index.ts";
import type { Point } from "../editor/index.ts";
import type { Passage, Side } from "../transitions/index.ts";
import type { Scene } from "./scenes.ts";

/**
 * A place in the show: `played` steps of slide `idx` are over, and the next may be `playing`. While the place is
 * `fresh`, the slide's transition runs.
 */
export type Position = ShowSyncState;

export interface Screen {
  readonly shown: { readonly scene: Scene; readonly position: Position; readonly passage: Passage | undefined } | null;
  /** The points of ink and laser are in fractions of the slide. */
  readonly strokes: readonly { readonly color: string; readonly points: readonly Point[] }[];
  readonly laser: Point | null;
}

export const EMPTY_SCREEN: Screen = { shown: null, strokes: [], laser: null };
export const screen = createStore<Screen>(() => EMPTY_SCREEN);

/** The laser event that switches the laser off. Its point lies outside the slide. */
export const LASER_OFF = { type: "laser", x: -1, y: -1 } as const;

export function display(scene: Scene, position: Position): void {
  const before = screen.getState().shown;
  let passage = position.fresh ? before?.passage : undefined;
  if (position.fresh && before?.position.slideId !== position.slideId) {
    passage = passageInto(scene, before ? sideOf(before.scene, before.position.played) : undefined);
  }
  screen.setState({ shown: { scene, position, passage } });
}

const passages = new WeakMap<Scene, Passage>();

/**
 * The transition into a scene. It is the same record each time, since the frames that were painted ahead are cached by
 * it.
 */
export function passageInto(scene: Scene, from: Side | undefined): Passage | undefined {
  const { transition: kind, index: seed } = scene;
  const known = passages.get(scene);
  if (kind === "none" || (known && known.from === from)) return known;
  const passage: Passage = { kind, from, to: sideOf(scene, 0), seed };
  passages.set(scene, passage);
  return passage;
}

const sides = new WeakMap<Scene, Map<number, Side>>();

/**
 * The state of a scene after a number of steps. It is the same record each time, since the rendered picture is cached
 * by it.
 */
export function sideOf(scene: Scene, played: number): Side {
  const ofScene = sides.get(scene) ?? new Map<number, Side>();
  sides.set(scene, ofScene);
  return getOrCreate(ofScene, played, () => {
    const { slide, steps, shapeKeys } = scene;
    const states = computeAnimationStates(steps, played, undefined, slide.heightPx, slide.widthPx);
    return { slide, shapeKeys, states };
  });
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
