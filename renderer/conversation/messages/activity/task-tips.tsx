import { useEffect, useState } from "react";
import { t } from "../texts.ts";
import styles from "./activity.module.css";

const TIPS = [t.queueTip, t.backgroundTip];
const TIP_MS = 10_000;

export function TaskTips() {
  const [shown, setShown] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setShown((index) => (index + 1) % TIPS.length), TIP_MS);
    return () => clearInterval(timer);
  }, []);
  return <p className={styles.tip}>{TIPS[shown]?.()}</p>;
}
