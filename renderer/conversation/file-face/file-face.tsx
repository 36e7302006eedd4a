import type { ReactNode } from "react";
import { fileIconForName } from "../../rich-content/index.ts";
import styles from "./file-face.module.css";

interface FileFaceProps {
  readonly name: string;
  /** Seen in place of the name. */
  readonly title?: string;
  readonly iconSize?: number;
  /** In place of the icon of its kind. */
  readonly icon?: ReactNode;
  /** The line under the name. */
  readonly children: ReactNode;
}

/** What every card of a file shows. */
export function FileFace({ name, title = name, iconSize = 36, icon, children }: FileFaceProps) {
  return (
    <span className={styles.face}>
      {icon ?? <img src={fileIconForName(name)} alt="" width={iconSize} height={iconSize} draggable={false} />}
      <span className={styles.lines}>
        <span title={name}>{title}</span>
        <span className={styles.detail}>{children}</span>
      </span>
    </span>
  );
}
