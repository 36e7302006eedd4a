import { type ReactNode, useEffect } from "react";
import { Switch } from "../../ui-kit/index.ts";
import type { Setting } from "./setting.ts";
import styles from "./settings.module.css";

interface SettingsSectionProps {
  readonly title: string;
  readonly tag?: ReactNode;
  readonly description?: string;
  /** The full text of a description that is cut short. */
  readonly explanation?: string;
  /** The control at the end of the row. */
  readonly action?: ReactNode;
  readonly testId?: string;
  readonly children?: ReactNode;
}

/** A row for one setting, which shares a card with its neighbours. */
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

interface SwitchSectionProps extends Omit<SettingsSectionProps, "action" | "testId"> {
  readonly setting: Setting<boolean>;
  /** The switch's accessible name, if it isn't the title. */
  readonly label?: string;
  readonly switchTestId?: string;
}

/** A row with a switch. It appears as soon as the setting's value is known. */
export function SettingsSwitchSection({ setting, label, switchTestId, ...rest }: SwitchSectionProps) {
  const { value, isSaving } = setting.useSetting();
  useEffect(() => void setting.load(), [setting]);
  if (value === undefined) return null;
  const toggle = (
    <Switch
      aria-label={label ?? rest.title}
      checked={value}
      disabled={isSaving}
      onChange={setting.change}
      data-testid={switchTestId}
    />
  );
  return <SettingsSection {...rest} action={toggle} />;
}
