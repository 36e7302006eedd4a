import { type AgentRecord, type ModelConfig, modelOfAgent } from "../../../../shared/conversation/index.ts";
import { Button, Icon, Popover, Tooltip } from "../../../ui-kit/index.ts";
import { useAgents } from "../../agents/index.ts";
import { editExpertPath, navigateTo, PATHS } from "../../base/index.ts";
import { ModelIcon, useModels } from "../../models/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { ManageRow } from "../menus/searched-menu.tsx";
import { t } from "../texts.ts";
import styles from "./toolbar.module.css";

interface ModelSwitcherProps {
  /** The agent that will answer. */
  readonly agent: AgentRecord | undefined;
  readonly chosen: ModelConfig | undefined;
  readonly onChoose: (model: ModelConfig) => void;
  /** Is called to add a model when there is none yet. */
  readonly onAdd: () => void;
}

const openModels = () => navigateTo(PATHS.models);

export function ModelSwitcher({ agent, chosen, onChoose, onAdd }: ModelSwitcherProps) {
  const { models, status } = useModels();
  // A team's leader is the one that uses the chosen model.
  const leaderId = agent?.memberIds?.[0];
  const speaker = useAgents().find(({ id }) => id === leaderId) ?? agent;
  if (!chosen) {
    return (
      status !== "loading" && (
        <Button variant="link" onClick={onAdd}>
          {t.addModel()}
        </Button>
      )
    );
  }
  const ownModel = speaker && modelOfAgent(models, speaker);
  if (ownModel) {
    return (
      <Tooltip content={t.modelOfAgent({ name: speaker.displayName })}>
        <Button
          variant="ghost"
          className={styles.switcher}
          aria-label={t.model({ name: ownModel.name })}
          onClick={() => navigateTo(editExpertPath(speaker.id))}
        >
          <ModelIcon model={ownModel} />
          <span className={styles.modelName}>{ownModel.name}</span>
        </Button>
      </Tooltip>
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
    <Popover label={t.models()} trigger={trigger} side="top" shrinks className={menus.models}>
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
          <ManageRow label={t.manageModels()} onClick={openModels} />
        </>
      )}
    </Popover>
  );
}
