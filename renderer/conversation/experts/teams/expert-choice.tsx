import type { AgentRecord } from "../../../../shared/conversation/index.ts";
import { Icon } from "../../../ui-kit/index.ts";
import { AgentAvatar } from "../../agents/index.ts";
import styles from "./team-dialog.module.css";
import { t } from "./texts.ts";

interface ExpertChoiceProps {
  readonly expert: AgentRecord;
  readonly isChosen: boolean;
  readonly leads: boolean;
  readonly disabled: boolean;
  readonly onToggle: () => void;
}

/** An expert's card that works as a checkbox. */
export function ExpertChoice({ expert, isChosen, leads, disabled, onToggle }: ExpertChoiceProps) {
  const { displayName: name, roleDescription } = expert;
  return (
    // biome-ignore lint/a11y/useSemanticElements: an input can't hold a card
    <button
      type="button"
      role="checkbox"
      aria-checked={isChosen}
      aria-label={t.choose({ name })}
      title={roleDescription}
      disabled={disabled}
      className={styles.choice}
      onClick={onToggle}
    >
      <AgentAvatar agent={expert} size={32} />
      <span className={styles.name}>{name}</span>
      <small>{roleDescription || t.noDescription()}</small>
      {leads && <span className={styles.leads}>{t.leader()}</span>}
      <span className={styles.box}>{isChosen && <Icon name="check" size={12} />}</span>
    </button>
  );
}
