import type { ModelConfig } from "../../../../shared/conversation/index.ts";
import { Button, Icon, Popover } from "../../../ui-kit/index.ts";
import { ModelIcon, useModels } from "../../models/index.ts";
import { navigateTo, PATHS } from "../../navigation.ts";
import menus from "../menus/menus.module.css";
import { t } from "../texts.ts";
import styles from "./toolbar.module.css";

interface ModelSwitcherProps {
  readonly chosen: ModelConfig | undefined;
  readonly onChoose: (model: ModelConfig) => void;
}

const openModels = () => navigateTo(PATHS.models);

export function ModelSwitcher({ chosen, onChoose }: ModelSwitcherProps) {
  const { models, status } = useModels();
  if (!chosen) {
    return (
      status !== "loading" && (
        <Button variant="link" onClick={openModels}>
          {t.addModel()}
        </Button>
      )
    );
  }
  const trigger = (
    <Button variant="ghost" className={styles.switcher} aria-label={t.model({ name: chosen.name })}>
      <ModelIcon model={chosen} />
      <span className={styles.modelName}>{chosen.name}</span>
      <Icon name="chevronDown" size={12} />
    </Button>
  );
  return (
    <Popover label={t.models()} trigger={trigger} side="top" className={menus.models}>
      {(close) => (
        <>
          {models.map((model) => (
            <button
              key={model.id}
              type="button"
              className={menus.row}
              aria-pressed={model.id === chosen.id}
              onClick={() => {
                close();
                onChoose(model);
              }}
            >
              <ModelIcon model={model} size={18} />
              <span className={menus.name}>{model.name}</span>
              <span className={menus.remark}>{model.keyMissing ? t.keyMissing() : model.providerName}</span>
              {model.id === chosen.id && <Icon name="check" className={menus.tick} />}
            </button>
          ))}
          <hr className={menus.separator} />
          <button type="button" className={menus.row} onClick={openModels}>
            <Icon name="settings" size={18} />
            {t.manageModels()}
          </button>
        </>
      )}
    </Popover>
  );
}
