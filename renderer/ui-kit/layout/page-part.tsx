import { type ReactNode, useState } from "react";
import { Button } from "../controls/button.tsx";
import { t } from "../texts.ts";
import { ErrorBoundary } from "./error-boundary.tsx";
import styles from "./status.module.css";

/** Panels, ribbons and the like. One that fails says so in its place, and can be shown anew: the others go on. */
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
