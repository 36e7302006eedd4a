import { Icon, type IconName } from "../../ui-kit/index.ts";
import styles from "./extensions.module.css";
import { t } from "./texts.ts";

export interface ExtensionTab<Id extends string> {
  readonly id: Id;
  readonly icon: IconName;
  readonly label: string;
}

interface ExtensionPageHeaderProps<Id extends string> {
  readonly tabs: readonly ExtensionTab<Id>[];
  readonly activeTabId: Id;
  readonly onTabChange: (id: Id) => void;
  /** Its tab carries a red dot. */
  readonly badgedTabId?: Id | undefined;
}

export function ExtensionPageHeader<Id extends string>(props: ExtensionPageHeaderProps<Id>) {
  const { tabs, activeTabId, onTabChange, badgedTabId } = props;
  return (
    <nav aria-label={t.title()} className={styles.tabs}>
      {tabs.map(({ id, icon, label }) => (
        <button
          key={id}
          type="button"
          aria-current={id === activeTabId ? "page" : undefined}
          className={styles.tab}
          onClick={() => onTabChange(id)}
        >
          <Icon name={icon} size={20} />
          {label}
          {id === badgedTabId && <span role="img" aria-label={t.needsLook()} className={styles.dot} />}
        </button>
      ))}
    </nav>
  );
}
