import { useEffect, useState } from "react";
import { isClosingDocument } from "../surfaces/index.ts";
import { formatDuration } from "./activity/summary.ts";
import styles from "./bubble.module.css";
import { t } from "./texts.ts";

/** Most answers have begun by then. */
const SHOWN_AFTER_MS = 5_000;
const LONG_MS = 30_000;

/** Shows how long the model has been silent, and after a while what the person can do about it. */
export function WaitingTime({ since }: { readonly since: number }) {
  const [now, setNow] = useState(Date.now);
  // When a document was last being closed. Until then the answer waited for the person, which isn't the model's time.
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
