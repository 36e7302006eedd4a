import type { QuickAction } from "../../../../shared/conversation/index.ts";
import { Icon, keepFocus, Tooltip } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { ACTIONS } from "./actions.ts";
import { useOfferedActions } from "./offered-actions.ts";
import styles from "./quick-actions.module.css";

interface ActionChipsProps {
  readonly chosen: QuickAction | undefined;
  /** Is called with `undefined` when the chosen action is clicked again. */
  readonly onChoose: (action: QuickAction | undefined) => void;
}

export function ActionChips({ chosen, onChoose }: ActionChipsProps) {
  return (
    <fieldset className={styles.chips} aria-label={t.quickActions()}>
      {useOfferedActions().map((action) => (
        <Tooltip key={action} content={ACTIONS[action].description}>
          <button
            type="button"
            className={styles.chip}
            aria-pressed={action === chosen}
            onMouseDown={keepFocus}
            onClick={() => onChoose(action === chosen ? undefined : action)}
          >
            <Icon name={ACTIONS[action].icon} />
            {action}
          </button>
        </Tooltip>
      ))}
    </fieldset>
  );
}
