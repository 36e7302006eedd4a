import type { MouseEvent, ReactNode } from "react";
import { Icon, type IconName } from "../../ui-kit/index.ts";
import styles from "./cards.module.css";
import { type Timed, useSecondsLeft } from "./countdown.ts";
import { t } from "./texts.ts";

interface CardFrameProps {
  readonly icon: IconName;
  readonly title: string;
  /** Is shown at the end of the title's line. */
  readonly aside?: ReactNode;
  readonly failure: string | undefined;
  readonly actions: ReactNode;
  readonly children: ReactNode;
}

/**
 * Ignores the second half of a double click. The next question appears in the same place, and would be answered unread.
 */
function dropSecondClick(event: MouseEvent): void {
  if (event.detail > 1) event.stopPropagation();
}

export function CardFrame({ icon, title, aside, failure, actions, children }: CardFrameProps) {
  return (
    <section aria-label={title} className={styles.card}>
      <div className={styles.heading}>
        <Icon name={icon} />
        <span role="status">{title}</span>
        {aside}
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard */}
      <div tabIndex={0} className={styles.body}>
        {children}
      </div>
      {failure && (
        <p role="alert" className={styles.failure}>
          {failure}
        </p>
      )}
      <div className={styles.actions} onClickCapture={dropSecondClick}>
        {actions}
      </div>
    </section>
  );
}

interface CountdownProps {
  readonly request: Timed;
  /** Words the remaining time, and what happens after it. */
  readonly left: (values: { readonly n: number }) => string;
}

export function Countdown({ request, left }: CountdownProps) {
  const n = useSecondsLeft(request);
  return (
    <span role="timer" className={styles.countdown}>
      {n === undefined ? t.waits() : left({ n })}
    </span>
  );
}
