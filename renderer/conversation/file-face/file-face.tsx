import type { ReactNode } from "react";
import styles from "./file-face.module.css";
import { fileIconOf } from "./file-kinds.ts";

interface FileFaceProps {
  readonly name: string;
  /** Is shown in place of the file's name. */
  readonly title?: string;
  readonly iconSize?: number;
  /** Is shown in place of the icon for the file's kind. */
  readonly icon?: ReactNode;
  /** The line below the name. */
  readonly children: ReactNode;
}

/** The part that the cards of all files have in common: the icon, the name and a line of details. */
export function FileFace({ name, title = name, iconSize = 36, icon, children }: FileFaceProps) {
  return (
    <span className={styles.face}>
      {icon ?? <img src={fileIconOf(name)} alt="" width={iconSize} height={iconSize} draggable={false} />}
      <span className={styles.lines}>
        <span title={name}>{title}</span>
        <span className={styles.detail}>{children}</span>
      </span>
    </span>
  );
}
