import type { ModelConfig } from "../../../shared/conversation/index.ts";
import { Icon } from "../../ui-kit/index.ts";
import styles from "./model-badge.module.css";
import { useModels } from "./model-list.ts";

interface ModelIconProps {
  readonly model: Pick<ModelConfig, "icon"> | undefined;
  readonly size?: number;
}

export function ModelIcon({ model, size = 16 }: ModelIconProps) {
  if (!model?.icon) return <Icon name="model" size={size} />;
  return <img src={model.icon} alt="" width={size} height={size} draggable={false} className={styles.picture} />;
}

/** Names the model that wrote a message, even if it was deleted since. */
export function ModelBadge({ modelId }: { readonly modelId: string }) {
  const model = useModels(({ models }) => models.find(({ name }) => name === modelId));
  return (
    <span className={styles.badge} title={modelId}>
      <ModelIcon model={model} size={12} />
      <span>{modelId}</span>
    </span>
  );
}
