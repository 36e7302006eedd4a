import { Button, Icon, type IconName } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./quick-actions.module.css";

/** The button that opens a picker. It shows the name of the chosen option, if there is one. */
export function pickerTrigger(icon: IconName, label: string, chosen: string | undefined) {
  return (
    <Button
      variant="ghost"
      icon={icon}
      className={styles.option}
      aria-pressed={chosen !== undefined}
      aria-label={chosen ? t.chosenOption({ label, name: chosen }) : label}
    >
      {chosen ?? label}
      <Icon name="chevronDown" size={12} />
    </Button>
  );
}
