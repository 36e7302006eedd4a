import { useState } from "react";
import { Button, classNames, Dialog, Icon } from "../../../../ui-kit/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { AlertBar, reportErrorToast } from "../../../notices/index.ts";
import styles from "./directory.module.css";
import { buildPathCrumbs, isWindowsListing } from "./path-crumbs.ts";
import { t } from "./texts.ts";
import { MY_COMPUTER, useFolderListing } from "./use-folder-listing.ts";

function FolderGlyph({ className }: { readonly className?: string }) {
  return <Icon name="folder" size={16} className={classNames(styles.glyph, className)} />;
}

/** The keyboard goes along into each folder. */
function takeFocus(list: HTMLUListElement | null) {
  (list?.querySelector("button") ?? list)?.focus();
}

interface DirectoryBrowserProps {
  /** Where it begins; else at the person's home. */
  readonly startPath: string | undefined;
  readonly projectPath: string | undefined;
  /** Is given an absolute path. The dialog waits for it, and is closed by the caller. */
  readonly onConfirm: (path: string) => Promise<void>;
  readonly onCancel: () => void;
}

/** Lets the person pick a folder of this computer, by going into it. */
export function DirectoryBrowser({ startPath, projectPath, onConfirm, onCancel }: DirectoryBrowserProps) {
  const { listing, isAtDrives, hasFallenBack, open } = useFolderListing(startPath);
  const [isConfirming, setConfirming] = useState(false);
  const current = isAtDrives ? undefined : listing?.current;
  const crumbs = [
    ...(isWindowsListing(listing) ? [{ label: t.myComputer(), path: MY_COMPUTER }] : []),
    ...(listing && current !== undefined ? buildPathCrumbs(current, listing.homePath) : []),
  ];
  const folders = isAtDrives ? listing?.drives?.map((drive) => ({ name: drive, path: drive })) : listing?.entries;
  async function confirm() {
    if (current === undefined) return;
    setConfirming(true);
    await onConfirm(current);
    setConfirming(false);
  }
  const show = () =>
    current !== undefined && callBackend("showFolder", { body: { path: current } }).catch(reportErrorToast);

  return (
    <Dialog
      title={t.title()}
      width={600}
      className={styles.dialog}
      submitLabel={t.confirm()}
      cancelLabel={t.cancel()}
      submitDisabled={current === undefined}
      busy={isConfirming}
      onSubmit={confirm}
      onClose={onCancel}
      footer={
        <Button
          variant="ghost"
          icon="externalLink"
          disabled={current === undefined}
          className={styles.show}
          onClick={show}
        >
          {t.show()}
        </Button>
      }
    >
      {hasFallenBack && <AlertBar mode="warning">{t.fellBack()}</AlertBar>}
      <div className={styles.bar}>
        <nav aria-label={t.path()} className={styles.crumbs}>
          {crumbs.map(({ label, path }, at) => (
            <Button
              key={path}
              variant="ghost"
              aria-current={at === crumbs.length - 1 ? "location" : undefined}
              onClick={() => open(path)}
            >
              {path === "" ? t.home() : label}
            </Button>
          ))}
        </nav>
        {projectPath && projectPath !== current && (
          <Button variant="link" title={projectPath} onClick={() => open(projectPath)}>
            {t.project()}
          </Button>
        )}
      </div>
      <ul key={current} ref={takeFocus} tabIndex={-1} aria-label={t.folders()} className={styles.list}>
        {folders?.map(({ name, path }) => (
          <li key={path}>
            <button type="button" onClick={() => open(path)}>
              <FolderGlyph />
              <span>{name}</span>
              <Icon name="chevronRight" />
            </button>
          </li>
        ))}
        {!folders?.length && <li className={styles.none}>{folders ? t.none() : t.loading()}</li>}
      </ul>
    </Dialog>
  );
}
