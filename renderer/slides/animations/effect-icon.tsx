import type { AnimationEffect } from "../../../pptx-runtime/contract/index.ts";
import styles from "./animations.module.css";
import { DRAWINGS } from "./effect-drawings.tsx";
import { EFFECTS } from "./playing/effects.ts";

/** Its colour tells the effect's class. */
export function EffectIcon({ effect, size }: { readonly effect: AnimationEffect; readonly size: number }) {
  return (
    <span className={styles.effect} data-kind={EFFECTS[effect].kind}>
      <svg
        aria-hidden="true"
        width={size}
        height={size}
        viewBox="0 0 24 24"
        fill="currentColor"
        stroke="currentColor"
        strokeLinecap="round"
        strokeLinejoin="round"
      >
        {DRAWINGS[effect]}
      </svg>
    </span>
  );
}
