import { useEffect, useState } from "react";
import { later, PagePart } from "../../ui-kit/index.ts";
import type { HomeCasesProps } from "./home-cases.tsx";
import styles from "./home-gallery.module.css";

const MAX_WAIT_MS = 1000;

const HomeCases = later(async () => (await import("./home-cases.tsx")).HomeCases);

/**
 * The templates below the home screen's composer. They are loaded after the composer is shown, and their room is
 * reserved until then. If that fails, as while the backend restarts, the composer stays.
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
        <PagePart>
          <HomeCases {...props} />
        </PagePart>
      )}
    </div>
  );
}
