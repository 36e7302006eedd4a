import type { ReactNode } from "react";
import styles from "./list-screen.module.css";

interface ListScreenProps {
  readonly title: string;
  readonly description: string;
  /** Beside the title. */
  readonly actions?: ReactNode;
  readonly children: ReactNode;
}

/** A screen on which things are listed and looked after. */
export function ListScreen({ title, description, actions, children }: ListScreenProps) {
  return (
    <div className={styles.scroller}>
      <div className={styles.sheet}>
        <header className={styles.header}>
          <div>
            <h1>{title}</h1>
            <p>{description}</p>
          </div>
          {actions}
        </header>
        {children}
      </div>
    </div>
  );
}

/** The links at the end of a table's row. */
export function RowActions({ children }: { readonly children: ReactNode }) {
  return <div className={styles.rowActions}>{children}</div>;
}
