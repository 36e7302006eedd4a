import { type ReactNode, Suspense } from "react";
import { PageLoadingFallback } from "../screen-kit/index.ts";
import { Sidebar } from "../sidebar/index.ts";
import styles from "./frame.module.css";
import { TroubleBars } from "./trouble-bars.tsx";

/** The frame of every signed-in screen. */
export function AppLayoutShell({ children }: { readonly children: ReactNode }) {
  return (
    <div className={styles.frame}>
      <Sidebar />
      <main className={styles.column} data-chat-drop-scope="">
        <TroubleBars />
        <div className={styles.screen}>
          <Suspense fallback={<PageLoadingFallback />}>{children}</Suspense>
        </div>
      </main>
    </div>
  );
}
