import type { ReactNode } from "react";
import { classNames, Icon } from "../../../ui-kit/index.ts";
import { useDisclosure } from "../disclosure.ts";
import styles from "./activity.module.css";

interface FoldProps {
  /** Under this key the page remembers whether it was opened. */
  readonly foldKey: string;
  readonly heading: ReactNode;
  readonly defaultExpanded?: boolean;
  /** It is open, and can't be closed. */
  readonly forced?: boolean;
  readonly className?: string | undefined;
  /** Without any, it is a plain line. */
  readonly children?: ReactNode;
}

/** A line that opens to show more. What it holds exists only while it is open. */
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
