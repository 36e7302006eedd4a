import { fileNameOf } from "../../../shared/index.ts";
import { Icon } from "../icons/icon.tsx";
import type { IconName } from "../icons/icon-table.ts";
import { EmptyState } from "../layout/empty-state.tsx";
import { t } from "../texts.ts";
import { Dialog } from "./dialog.tsx";
import { showDialog } from "./dialog-host.tsx";
import styles from "./recent-files.module.css";

interface RecentFilesOptions {
  readonly paths: readonly string[];
  readonly icon: IconName;
  /** The text that is shown if there are no files. */
  readonly none: string;
}

/** Lets the person choose one of the recent files of an editor. The latest one is preselected. */
export function chooseRecentFile({ paths, icon, none }: RecentFilesOptions): Promise<string | undefined> {
  return showDialog((close) => (
    <Dialog title={t.recentFiles()} width={520} closesOnBackdrop onClose={() => close(undefined)}>
      {paths.length === 0 && <EmptyState icon="history" title={none} />}
      {paths.map((path) => (
        <button key={path} type="button" className={styles.file} onClick={() => close(path)}>
          <Icon name={icon} size={24} />
          <span>{fileNameOf(path)}</span>
          <small>{path}</small>
        </button>
      ))}
    </Dialog>
  ));
}
