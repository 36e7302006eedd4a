import type { ReactNode } from "react";
import { classNames, Icon } from "../../../ui-kit/index.ts";
import { useDisclosure } from "../disclosure.ts";
import styles from "./activity.module.css";

interface FoldProps {
  /** The key under which the page remembers whether this was opened or closed by hand. */
  readonly foldKey: string;
  readonly heading: ReactNode;
  readonly defaultExpanded?: boolean;
  /** The fold stays open, and can't be closed. */
  readonly forced?: boolean;
  readonly className?: string | undefined;
  /** Without children, the heading is a plain line. */
  readonly children?: ReactNode;
}

/** A line that opens to show more. Its contents are rendered only while it is open. */
export function Fold({ foldKey, heading, defaultExpanded = false, forced = false, className, children }: FoldProps) {
  const [chosen, toggle] = useDisclosure(foldKey, defaultExpanded);
  const open = forced || chosen;
  return (
    <div className={classNames(styles.fold, className)} data-fold={foldKey}>
      {children && !forced ? (
        <button type="button" className={styles.line} aria-expanded={open} onClick={toggle}>
          {heading}
          <Icon name="chevronRight" size={14} className={styles.chevron} />
        </button>
      ) : (
        <div className={styles.line}>{heading}</div>
      )}
      {children && open && <div className={styles.body}>{children}</div>}
    </div>
  );
}
