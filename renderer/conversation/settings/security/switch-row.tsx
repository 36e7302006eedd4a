import { Switch } from "../../../ui-kit/index.ts";
import styles from "./security.module.css";

interface SwitchRowProps {
  readonly title: string;
  readonly text: string;
  readonly checked: boolean;
  readonly disabled: boolean;
  readonly onChange: (checked: boolean) => void;
}

/** A row with a switch, for cards with several settings. */
export function SwitchRow({ title, text, ...toggle }: SwitchRowProps) {
  return (
    <div className={styles.row}>
      <div>
        <span>{title}</span>
        <small>{text}</small>
      </div>
      <Switch aria-label={title} {...toggle} />
    </div>
  );
}
