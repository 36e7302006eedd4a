/** Reads and writes a slide's animations as a list in playing order, with a fixed set of effects and triggers. */

export interface SlideAnimation {
  /** The `p:cNvPr` id of the animated element. */
  spid: number;
  effect: AnimationEffect;
  trigger: AnimationTrigger;
  durationMs: number;
  /** The delay after the trigger. */
  delayMs: number;
  /** The path of the effect "motionPath", in the format's syntax, without the closing "E". */
  motionPath?: string;
  /** The paragraph's index. Undefined for the whole element. */
  paragraph?: number;
  /** The command for a video or sound, if the effect has no other action. */
  media?: MediaCall;
}

/** The commands for videos and sounds. "pause" also continues a paused one. */
export type MediaCall = "play" | "pause" | "stop";
export type AnimationEffect = keyof typeof PRESET;
export type AnimationTrigger = keyof typeof NODE_TYPE;

/** Each effect's `presetClass`, `presetID` and `presetSubtype` in the XML. */
export const PRESET = {
  appear: ["entr", 1, 0],
  fade: ["entr", 10, 0],
  flyIn: ["entr", 2, 4],
  wipe: ["entr", 22, 1],
  wipeDown: ["entr", 22, 4],
  splitIn: ["entr", 16, 21],
  bounce: ["entr", 26, 0],
  flipIn: ["entr", 30, 0],
  zoom: ["entr", 23, 16],
  pulse: ["emph", 26, 0],
  spin: ["emph", 8, 0],
  grow: ["emph", 6, 0],
  teeter: ["emph", 32, 0],
  disappear: ["exit", 1, 0],
  fadeOut: ["exit", 10, 0],
  flyOut: ["exit", 2, 4],
  wipeOut: ["exit", 22, 1],
  shrink: ["exit", 30, 0],
  zoomOut: ["exit", 23, 16],
  motionPath: ["path", 0, 0],
} as const;

export const NODE_TYPE = { onClick: "clickEffect", withPrev: "withEffect", afterPrev: "afterEffect" } as const;

export const DEFAULT_MOTION_PATH = "M 0 0 L 0.25 0";

export function isAnimationEffect(name: string): name is AnimationEffect {
  return Object.hasOwn(PRESET, name);
}

export function isAnimationTrigger(name: string): name is AnimationTrigger {
  return Object.hasOwn(NODE_TYPE, name);
}

export const ANIMATION_EFFECTS: readonly AnimationEffect[] = Object.keys(PRESET).filter(isAnimationEffect);
export const ANIMATION_TRIGGERS: readonly AnimationTrigger[] = Object.keys(NODE_TYPE).filter(isAnimationTrigger);

/** The effect for a preset. Unknown presets are read as the simplest effect of their class. */
export function effectFromPreset(presetClass: string, id: number, subtype: number): AnimationEffect {
  if (presetClass === "path") return "motionPath";
  const variants = ANIMATION_EFFECTS.filter((effect) => PRESET[effect][0] === presetClass && PRESET[effect][1] === id);
  const fallback = presetClass === "exit" ? "fadeOut" : presetClass === "emph" ? "pulse" : "fade";
  return variants.find((effect) => PRESET[effect][2] === subtype) ?? variants[0] ?? fallback;
}

const MEDIA_CALLS = new Map<number, MediaCall>([
  [1, "play"],
  [2, "pause"],
  [3, "stop"],
]);

export function mediaCallFromPreset(presetClass: string, id: number): MediaCall | undefined {
  return presetClass === "mediacall" ? MEDIA_CALLS.get(id) : undefined;
}

const EFFECT_FIELDS = ["spid", "effect", "durationMs", "motionPath", "paragraph"] as const;

/** Whether two records have the same effect on the same target, even if they start at different times. */
export function sameEffect(a: SlideAnimation, b: SlideAnimation): boolean {
  return EFFECT_FIELDS.every((field) => a[field] === b[field]);
}

export function animEq(a: SlideAnimation, b: SlideAnimation | undefined): boolean {
  return b !== undefined && sameEffect(a, b) && a.trigger === b.trigger && a.delayMs === b.delayMs;
}
