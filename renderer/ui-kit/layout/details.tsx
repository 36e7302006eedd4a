import type { ReactNode } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { Icon } from "../icons/icon.tsx";
import styles from "./details.module.css";

interface DetailsProps extends Styled {
  readonly label: string;
  /** If this is set, the parent has to keep the state with `onToggle`. */
  readonly open?: boolean;
  readonly onToggle?: (isOpen: boolean) => void;
  readonly children: ReactNode;
}

/** Content that is hidden until the person opens it. */
export function Details({ label, open, onToggle, className, children, ...rest }: DetailsProps) {
  return (
    <details
      open={open}
      onToggle={({ currentTarget }) => onToggle?.(currentTarget.open)}
      className={classNames(styles.details, className)}
      {...rest}
    >
      <summary>
        <Icon name="chevronRight" size={14} />
        {label}
      </summary>
      {children}
    </details>
  );
}
