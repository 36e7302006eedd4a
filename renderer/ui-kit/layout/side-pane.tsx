import { type ReactNode, useState } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { IconButton } from "../controls/button.tsx";
import { Icon } from "../icons/icon.tsx";
import { t } from "../texts.ts";
import styles from "./side-pane.module.css";

interface SidePaneProps extends Styled {
  readonly title: string;
  readonly width?: number;
  readonly onClose?: () => void;
  /** Buttons beside the close button. */
  readonly actions?: ReactNode;
  readonly footer?: ReactNode;
  readonly children: ReactNode;
}

export function SidePane({ title, width, onClose, actions, footer, className, children, ...rest }: SidePaneProps) {
  return (
    <aside
      aria-label={title}
      className={classNames(styles.pane, className)}
      style={{ width }}
      data-density="compact"
      data-ui-pane=""
      {...rest}
    >
      <div className={styles.header}>
        <h2 className={styles.title}>{title}</h2>
        {actions}
        {onClose && <IconButton icon="close" size="sm" label={t.close()} onClick={() => onClose()} />}
      </div>
      <div className={styles.body}>{children}</div>
      {footer && <div className={styles.footer}>{footer}</div>}
    </aside>
  );
}

interface PaneSectionProps extends Styled {
  readonly title: string;
  readonly defaultOpen?: boolean;
  readonly children: ReactNode;
}

export function PaneSection({ title, defaultOpen = true, className, children, ...rest }: PaneSectionProps) {
  const [open, setOpen] = useState(defaultOpen);
  return (
    <section className={classNames(styles.section, className)} {...rest}>
      <button type="button" aria-expanded={open} className={styles.summary} onClick={() => setOpen(!open)}>
        <Icon name={open ? "chevronDown" : "chevronRight"} size={12} />
        {title}
      </button>
      {open && <div className={styles.rows}>{children}</div>}
    </section>
  );
}
