import { type ReactNode, useState } from "react";
import { Button } from "../controls/button.tsx";
import { t } from "../texts.ts";
import { ErrorBoundary } from "./error-boundary.tsx";
import styles from "./status.module.css";

/**
 * A part of a page, such as a panel or the ribbon. If it fails, it shows an error message with a button for trying
 * again, and the other parts continue to work.
 */
export function PagePart({ children }: { readonly children: ReactNode }) {
  const [attempt, setAttempt] = useState(0);
  const fallback = (
    <div role="alert" className={styles.failed}>
      {t.partFailed()}
      <Button onClick={() => setAttempt(attempt + 1)}>{t.showAgain()}</Button>
    </div>
  );
  return (
    <ErrorBoundary logAs="A part of the page failed" resetKey={attempt} fallback={fallback}>
      {children}
    </ErrorBoundary>
  );
}
