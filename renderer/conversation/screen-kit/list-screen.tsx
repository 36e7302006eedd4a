import type { ReactNode } from "react";
import { Link } from "react-router";
import { classNames, Icon } from "../../ui-kit/index.ts";
import styles from "./list-screen.module.css";

interface ListScreenProps {
  readonly title: string;
  readonly description: string;
  /** Is shown before the title. */
  readonly picture?: ReactNode;
  /** Is shown beside the title. */
  readonly actions?: ReactNode;
  /** The screens above this one, from the top to the nearest. */
  readonly trail?: readonly { readonly to: string; readonly label: string }[];
  /** Uses the whole width of the window. */
  readonly isWide?: boolean;
  readonly className?: string;
  readonly children: ReactNode;
}

/** A screen that lists things which people manage. */
export function ListScreen(props: ListScreenProps) {
  const { title, description, picture, actions, trail = [], isWide, className, children } = props;
  return (
    <div className={classNames(styles.scroller, className)}>
      <div className={styles.sheet} data-wide={isWide}>
        {trail.length > 0 && (
          <nav className={styles.trail}>
            <Icon name="chevronLeft" />
            {trail.map(({ to, label }) => (
              <Link key={to} to={to} data-link="quiet">
                {label}
              </Link>
            ))}
          </nav>
        )}
        <header className={styles.header}>
          {picture}
          <div className={styles.heading}>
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

/** The actions at the end of a table's row. */
export function RowActions({ children }: { readonly children: ReactNode }) {
  return <div className={styles.rowActions}>{children}</div>;
}
