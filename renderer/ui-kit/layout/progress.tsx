import { clamp } from "../../../shared/index.ts";
import { classNames, type Styled } from "../class-names.ts";
import { t } from "../texts.ts";
import styles from "./status.module.css";

interface SpinnerProps extends Styled {
  readonly size?: number;
  readonly label?: string;
  /** Whether the progress is already described by a text beside it. */
  readonly decorative?: boolean;
}

export function Spinner({ size = 16, label = t.loading(), decorative, className, ...rest }: SpinnerProps) {
  return (
    <span
      role="progressbar"
      aria-label={label}
      aria-hidden={decorative}
      className={classNames(styles.spinner, className)}
      style={{ width: size, height: size }}
      {...rest}
    />
  );
}

/** `value` is between 0 and 1. */
export function ProgressBar({
  value,
  label,
  className,
  ...rest
}: Styled & { readonly value: number; readonly label: string }) {
  const percent = Math.round(clamp(value, 0, 1) * 100);
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
      className={classNames(styles.progress, className)}
      {...rest}
    >
      <div style={{ width: `${percent}%` }} />
    </div>
  );
}
