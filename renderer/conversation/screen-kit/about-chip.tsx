import type { ReactNode } from "react";
import { Icon, IconButton, type IconName } from "../../ui-kit/index.ts";
import styles from "./about-chip.module.css";

interface AboutChipProps {
  readonly icon: IconName;
  readonly children: ReactNode;
  readonly removeLabel: string;
  readonly onRemove: () => void;
}

/** A removable note above the composer, which says what the message is about. */
export function AboutChip({ icon, children, removeLabel, onRemove }: AboutChipProps) {
  return (
    <span className={styles.chip}>
      <Icon name={icon} size={14} />
      <span>{children}</span>
      <IconButton icon="close" size="xs" label={removeLabel} onClick={onRemove} />
    </span>
  );
}
