import { useEffect, useState } from "react";
import { formatDuration } from "./activity/summary.ts";
import styles from "./bubble.module.css";
import { t } from "./texts.ts";

/** Most answers have begun by then. */
const SHOWN_AFTER_MS = 5_000;
const LONG_MS = 30_000;

/** How long a model has been silent, and what can be done about it. */
export function WaitingTime({ since }: { readonly since: number }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1_000);
    return () => clearInterval(timer);
  }, []);
  const waited = now - since;
  if (waited < SHOWN_AFTER_MS) return null;
  return (
    <span aria-live="off" className={styles.waited}>
      {t.waited({ time: formatDuration(waited) })}
      {waited >= LONG_MS && t.slowModel()}
    </span>
  );
}
