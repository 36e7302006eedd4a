/** Asks the person before a model is replaced or changed that experts use. */
import type { ModelConflict } from "../../../../shared/conversation/index.ts";
import { groupBy } from "../../../../shared/index.ts";
import { confirm } from "../../../ui-kit/index.ts";
import styles from "./models.module.css";
import { t } from "./texts.ts";

export function confirmConflicts(conflicts: readonly ModelConflict[]): Promise<boolean> {
  const byModel = [...groupBy(conflicts, ({ model }) => model)];
  const message = (
    <>
      <ul className={styles.conflicts}>
        {byModel.map(([model, refs]) => (
          <li key={model}>
            {t.conflictRow({ model, agents: [...new Set(refs.map(({ agentName }) => agentName))].join("、") })}
          </li>
        ))}
      </ul>
      {t.conflict()}
    </>
  );
  return confirm({ title: t.conflictTitle(), message, confirmLabel: t.overwrite() });
}
