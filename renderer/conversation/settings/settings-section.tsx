import { type ReactNode, useEffect } from "react";
import { Switch } from "../../ui-kit/index.ts";
import type { Setting } from "./setting.ts";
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

interface SwitchSectionProps extends Omit<SettingsSectionProps, "action" | "testId"> {
  readonly setting: Setting<boolean>;
  /** The switch's name, where it isn't the title. */
  readonly label?: string;
  readonly switchTestId?: string;
}

/** One that is on or off. It shows as soon as that is known. */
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
