import { lazy, Suspense, useEffect, useState } from "react";
import type { HomeCasesProps } from "./home-cases.tsx";
import styles from "./home-gallery.module.css";

const MAX_WAIT_MS = 1000;

const HomeCases = lazy(async () => ({ default: (await import("./home-cases.tsx")).HomeCases }));

/**
 * The templates below the home screen's composer. They are loaded after the composer is shown, and their room is
 * reserved until then.
 */
export function HomeGallery(props: HomeCasesProps) {
  const [isTime, setTime] = useState(false);
  useEffect(() => {
    const waiting = requestIdleCallback(() => setTime(true), { timeout: MAX_WAIT_MS });
    return () => cancelIdleCallback(waiting);
  }, []);
  return (
    <div className={styles.room}>
      {isTime && (
        <Suspense fallback={null}>
          <HomeCases {...props} />
        </Suspense>
      )}
    </div>
  );
}
