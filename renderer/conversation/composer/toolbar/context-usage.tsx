import type { ChatMessage, MessageMetadata } from "../../../../shared/conversation/index.ts";
import { clamp } from "../../../../shared/index.ts";
import { Tooltip } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./toolbar.module.css";

export type Usage = MessageMetadata["usage"];

/** How full the model's context is, by the newest reply that tells its size. */
export function contextUsageOf(messages: readonly ChatMessage[]): Usage {
  return messages.findLast(({ type, metadata }) => type === "assistant" && metadata?.usage?.contextWindowSize)?.metadata
    ?.usage;
}

const RING = { cx: 8, cy: 8, r: 6.5, fill: "none", stroke: "currentColor", strokeWidth: 2.5, pathLength: 100 };

export function ContextGauge({ usage }: { readonly usage: Usage }) {
  if (!usage?.contextWindowSize) return null;
  const { contextUsedTokens: used, contextWindowSize: size } = usage;
  const percent = clamp(Math.round((used / size) * 100), 0, 100);
  const label = t.usage({ percent, used: used.toLocaleString("en"), size: size.toLocaleString("en") });
  return (
    <Tooltip content={label} side="top">
      <span role="img" aria-label={label} className={styles.gauge} data-full={percent >= 90 || undefined}>
        <svg viewBox="0 0 16 16" width={16} height={16} aria-hidden="true">
          <circle {...RING} opacity={0.25} />
          <circle
            {...RING}
            strokeLinecap="round"
            strokeDasharray={100}
            strokeDashoffset={100 - percent}
            transform="rotate(-90 8 8)"
          />
        </svg>
      </span>
    </Tooltip>
  );
}
