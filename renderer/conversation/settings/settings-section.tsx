import type { ReactNode } from "react";
import styles from "./settings.module.css";

interface SettingsSectionProps {
  readonly title: string;
  readonly tag?: ReactNode;
  readonly description?: string;
  /** The whole of a description that is cut short. */
  readonly explanation?: string;
  /** The control at its end. */
  readonly action?: ReactNode;
  readonly testId?: string;
  readonly children?: ReactNode;
}

/** One setting. It shares a card with its neighbours. */
export function SettingsSection(props: SettingsSectionProps) {
  const { title, tag, description, explanation, action, testId, children } = props;
  return (
    <section aria-label={title} className={styles.section} data-testid={testId}>
      <div className={styles.heading}>
        <h3>
          {title}
          {tag}
        </h3>
        {description && <p title={explanation}>{description}</p>}
      </div>
      {action}
      {children && <div className={styles.content}>{children}</div>}
    </section>
  );
}
