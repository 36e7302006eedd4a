import { useEffect, useState } from "react";
import { isClosingDocument } from "../surfaces/index.ts";
import { formatDuration } from "./activity/summary.ts";
import styles from "./bubble.module.css";
import { t } from "./texts.ts";

/** Most answers have begun by then. */
const SHOWN_AFTER_MS = 5_000;
const LONG_MS = 30_000;

/** How long a model has been silent, and what can be done about it. */
export function WaitingTime({ since }: { readonly since: number }) {
  const [now, setNow] = useState(Date.now);
  // Until then, the person was waited for.
  const [decidedAt, setDecidedAt] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => {
      setNow(Date.now());
      if (isClosingDocument()) setDecidedAt(Date.now());
    }, 1_000);
    return () => clearInterval(timer);
  }, []);
  const waited = now - Math.max(since, decidedAt);
  if (waited < SHOWN_AFTER_MS) return null;
  return (
    <span aria-live="off" className={styles.waited}>
      {t.waited({ time: formatDuration(waited) })}
      {waited >= LONG_MS && t.slowModel()}
    </span>
  );
}
