import type { ReactNode } from "react";
import type { AnimationEffect } from "../../../pptx-runtime/contract/index.ts";
import styles from "./animations.module.css";
import { DRAWINGS } from "./effect-drawings.tsx";
import { EFFECTS } from "./playing/effects.ts";

interface DrawnIconProps {
  readonly size: number;
  /** The drawing, on a square of 24 units. */
  readonly children: ReactNode;
  readonly kind?: string;
}

/** A drawing of an effect. Line icons couldn't show what happens. */
export function DrawnIcon({ size, children, kind }: DrawnIconProps) {
  return (
    <span className={styles.effect} data-kind={kind}>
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
        {children}
      </svg>
    </span>
  );
}

/** The icon of an effect. Its colour stands for the effect's class. */
export function EffectIcon({ effect, size }: { readonly effect: AnimationEffect; readonly size: number }) {
  return (
    <DrawnIcon size={size} kind={EFFECTS[effect].kind}>
      {DRAWINGS[effect]}
    </DrawnIcon>
  );
}
