import type { ReactNode } from "react";
import { classNames, Icon, IconButton } from "../../ui-kit/index.ts";
import styles from "./alert-bar.module.css";
import { t } from "./texts.ts";

interface AlertBarProps {
  readonly mode?: "info" | "success" | "warning" | "error";
  /** A button at the end of the bar. */
  readonly action?: ReactNode;
  readonly closable?: boolean;
  readonly onClose?: () => void;
  readonly className?: string;
  readonly children: ReactNode;
}

export function AlertBar({ mode = "info", action, closable = true, onClose, className, children }: AlertBarProps) {
  return (
    <div role="alert" className={classNames(styles.bar, className)} data-mode={mode}>
      <Icon name={mode} className={styles.icon} />
      <div className={styles.content}>{children}</div>
      {action && <div className={styles.end}>{action}</div>}
      {closable && onClose && <IconButton icon="close" size="xs" label={t.close()} onClick={() => onClose()} />}
    </div>
  );
}
