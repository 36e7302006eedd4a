/** The state of an animated element at each moment of an effect. It follows the timing that is written to the file. */
import type { AnimationEffect, AnimationInput } from "../../../../pptx-runtime/contract/index.ts";
import { parseMotionPath, pointAlongPath } from "./motion-path.ts";

export interface AnimationState {
  readonly hidden: boolean;
  readonly opacity: number;
  readonly dx: number;
  readonly dy: number;
  /** How far the element has moved down, from 0 in its place to 1 just below the slide. */
  readonly sunk: number;
  readonly scaleX: number;
  readonly scaleY: number;
  readonly rotationDeg: number;
  /** The shares of the element's height that are visible, from its top edge and from its bottom edge. */
  readonly reveal?: readonly [top: number, bottom: number] | undefined;
}

export const REST: AnimationState = {
  hidden: false,
  opacity: 1,
  dx: 0,
  dy: 0,
  sunk: 0,
  scaleX: 1,
  scaleY: 1,
  rotationDeg: 0,
};

/** Tells whether the element is painted within its usual area. */
export function staysInPlace({ dx, dy, sunk, scaleX, scaleY, rotationDeg }: AnimationState): boolean {
  return !dx && !dy && !sunk && !rotationDeg && scaleX === 1 && scaleY === 1;
}

export const DEFAULT_MOTION_PATH = "M 0 0 L 0.25 0";

type EffectClass = "entrance" | "emphasis" | "exit" | "path";

interface Effect {
  readonly kind: EffectClass;
  readonly durationMs: number;
  readonly at: (
    progress: number,
    setting: { width: number; height: number; item: AnimationInput },
  ) => Partial<AnimationState>;
}

const effect = (kind: EffectClass, durationMs: number, at: Effect["at"]): Effect => ({ kind, durationMs, at });
const scaled = (by: number) => ({ scaleX: by, scaleY: by });

type Keyframes = readonly (readonly [progress: number, value: number])[];
// biome-ignore format: a curve
const BOUNCE: Keyframes = [[0, -0.25], [0.55, 0], [0.7, -0.08], [0.85, 0], [0.92, -0.03], [1, 0]];
// biome-ignore format: a curve
const TEETER: Keyframes = [[0, 0], [0.125, -9], [0.375, 9], [0.625, -6], [0.875, 3], [1, 0]];

function along(frames: Keyframes, progress: number): number {
  const [from, before] = frames.findLast(([at]) => at <= progress) ?? [0, 0];
  const next = frames.find(([at]) => at > progress);
  return next ? before + ((next[1] - before) * (progress - from)) / (next[0] - from) : before;
}

export const EFFECTS: Readonly<Record<AnimationEffect, Effect>> = {
  appear: effect("entrance", 0, () => ({})),
  fade: effect("entrance", 500, (p) => ({ opacity: p })),
  flyIn: effect("entrance", 500, (p) => ({ sunk: (1 - p) ** 2 })),
  wipe: effect("entrance", 500, (p) => ({ reveal: p < 1 ? [0, p] : undefined })),
  wipeDown: effect("entrance", 500, (p) => ({ reveal: p < 1 ? [p, 0] : undefined })),
  splitIn: effect("entrance", 500, (p) => ({ reveal: p < 1 ? [p / 2, p / 2] : undefined })),
  bounce: effect("entrance", 1000, (p, { height }) => ({ dy: along(BOUNCE, p) * height })),
  flipIn: effect("entrance", 700, (p) => ({ opacity: p, scaleX: p })),
  zoom: effect("entrance", 500, scaled),
  pulse: effect("emphasis", 500, (p) => scaled(1 + 0.06 * Math.sin(p * Math.PI))),
  spin: effect("emphasis", 1500, (p) => ({ rotationDeg: (360 * p) % 360 })),
  grow: effect("emphasis", 1000, (p) => scaled(1 + p / 2)),
  teeter: effect("emphasis", 1000, (p) => ({ rotationDeg: along(TEETER, p) })),
  disappear: effect("exit", 0, () => ({ hidden: true })),
  fadeOut: effect("exit", 500, (p) => ({ opacity: 1 - p })),
  flyOut: effect("exit", 500, (p) => ({ sunk: p ** 2 })),
  wipeOut: effect("exit", 500, (p) => ({ reveal: [0, 1 - p] })),
  shrink: effect("exit", 700, (p) => ({ ...scaled(1 - p), rotationDeg: -90 * p })),
  zoomOut: effect("exit", 500, (p) => scaled(1 - p)),
  motionPath: effect("path", 2000, (p, { width, height, item }) => {
    const { x, y } = pointAlongPath(parseMotionPath(item.motionPath || DEFAULT_MOTION_PATH), p);
    return { dx: x * width, dy: y * height };
  }),
};
