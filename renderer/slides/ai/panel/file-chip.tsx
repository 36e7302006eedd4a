import { Icon, IconButton } from "../../../ui-kit/index.ts";
import { isPicture } from "../attachments.ts";
import styles from "./panel.module.css";
import { t } from "./texts.ts";

export function FileChip({ name, onRemove }: { readonly name: string; readonly onRemove?: () => void }) {
  return (
    <span className={styles.chip}>
      <Icon name={isPicture({ name }) ? "fileImage" : "fileText"} size={14} />
      <span className={styles.clipped}>{name}</span>
      {onRemove && <IconButton icon="close" size="xs" label={t.remove({ name })} onClick={onRemove} />}
    </span>
  );
}
