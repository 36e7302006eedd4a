/** Screens with a single thing in their middle. */
import type { ReactNode } from "react";
import { Spinner } from "../../ui-kit/index.ts";
import styles from "./plain-screen.module.css";
import { t } from "./texts.ts";

interface PlainScreenProps {
  readonly title: string;
  readonly description: string;
  /** Is shown in place of the small logo. */
  readonly hero?: ReactNode;
  readonly children?: ReactNode;
}

/** Fills the window, without the frame around other screens. */
export function PlainScreen({ title, description, hero, children }: PlainScreenProps) {
  return (
    <main className={styles.screen}>
      {hero ?? <img src="/images/logo-mark.svg" alt="" width={56} height={56} draggable={false} />}
      <h1>{title}</h1>
      <p>{description}</p>
      {children && <div className={styles.actions}>{children}</div>}
    </main>
  );
}

export function PageLoadingFallback({ text = t.loading() }: { readonly text?: string }) {
  return (
    <div role="status" className={styles.loading}>
      <Spinner size={20} decorative />
      {text}
    </div>
  );
}
