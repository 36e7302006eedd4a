/** The marks over a slide while a region of it is being chosen. They let the pointer through. */
import { useId } from "react";
import { defineMessages } from "../../../ui-kit/index.ts";
import type { Region } from "./card-placement.ts";
import styles from "./region.module.css";

const t = defineMessages({
  idle: ["选区优化：点击幻灯片元素", "To refine a region, click an element of the slide"],
  chosen: ["已选中区域 · 在下方输入修改说明", "Region selected · describe the change below"],
});

const STROKE = 2;

/** A hint that fades by itself. A new key shows it again. */
export function RegionSelectHint({ hintKey }: { readonly hintKey: string }) {
  return (
    <p key={hintKey} role="status" className={styles.hint}>
      {hintKey === "idle" ? t.idle() : t.chosen()}
    </p>
  );
}

export function RegionFrame({ variant, ...region }: Region & { readonly variant?: "dashed" | "solid" }) {
  const gradient = useId();
  return (
    <svg aria-hidden="true" className={styles.frame} style={region}>
      <linearGradient id={gradient}>
        <stop offset={0} stopColor="var(--ui-focus)" />
        <stop offset={1} stopColor="#8B5CF6" />
      </linearGradient>
      <rect
        x={STROKE / 2}
        y={STROKE / 2}
        width={Math.max(region.width - STROKE, 0)}
        height={Math.max(region.height - STROKE, 0)}
        rx={4}
        fill="none"
        stroke={`url(#${gradient})`}
        strokeWidth={STROKE}
        strokeDasharray={variant === "dashed" ? "4 4" : undefined}
      />
    </svg>
  );
}
