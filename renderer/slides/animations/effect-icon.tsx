import type { AnimationEffect } from "../../../pptx-runtime/contract/index.ts";
import { Icon, type IconName } from "../../ui-kit/index.ts";
import styles from "./animations.module.css";
import { EFFECTS } from "./playing/effects.ts";

// biome-ignore format: entrances, emphases, exits and the path
const ICONS: Readonly<Record<AnimationEffect, IconName>> = {
  appear: "eye", fade: "opacity", flyIn: "arrowUp", wipe: "anchorTop", wipeDown: "anchorBottom", splitIn: "anchorMiddle",
  bounce: "animation", flipIn: "flipHorizontal", zoom: "zoomIn",
  pulse: "heart", spin: "rotateRight", grow: "expand", teeter: "repeat",
  disappear: "eyeOff", fadeOut: "opacity", flyOut: "arrowDown", wipeOut: "anchorBottom", shrink: "collapse", zoomOut: "zoomOut",
  motionPath: "motionPath",
};

/** Its colour tells the effect's class. */
export function EffectIcon({ effect, size }: { readonly effect: AnimationEffect; readonly size: number }) {
  return (
    <span className={styles.effect} data-kind={EFFECTS[effect].kind}>
      <Icon name={ICONS[effect]} size={size} />
    </span>
  );
}
