import type { ReactNode } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { keepFocus } from "../focus.ts";
import { t } from "../texts.ts";
import styles from "./ribbon.module.css";

interface StatusBarProps extends Styled {
  readonly children?: ReactNode;
  readonly trailing?: ReactNode;
}

export function StatusBar({ children, trailing, className, ...rest }: StatusBarProps) {
  return (
    <section
      aria-label={t.statusBar()}
      className={classNames(styles.statusBar, className)}
      data-density="compact"
      data-ui-chrome=""
      onMouseDown={keepFocus}
      {...rest}
    >
      <div className={styles.status}>{children}</div>
      <div className={styles.trailing}>{trailing}</div>
    </section>
  );
}
