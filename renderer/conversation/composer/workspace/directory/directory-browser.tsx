import { useCallback, useEffect, useRef, useState } from "react";
import type { FolderListing } from "../../../../../shared/conversation/index.ts";
import { Button, classNames, Dialog, Icon } from "../../../../ui-kit/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { AlertBar, reportErrorToast } from "../../../notices/index.ts";
import styles from "./directory.module.css";
import { buildPathCrumbs, isWindowsListing } from "./path-crumbs.ts";
import { t } from "./texts.ts";

/** Stands for the list of drives, one level above them. */
const MY_COMPUTER = "__my_computer__";

function FolderGlyph({ className }: { readonly className?: string }) {
  return <Icon name="folder" size={16} className={classNames(styles.glyph, className)} />;
}

/** Moves the focus into the list of each folder that is opened. */
function takeFocus(list: HTMLUListElement | null) {
  (list?.querySelector("button") ?? list)?.focus();
}

interface DirectoryBrowserProps {
  /** The folder to begin with. If it is undefined, that is the person's home folder. */
  readonly startPath: string | undefined;
  readonly projectPath: string | undefined;
  /** Is called with an absolute path. The dialog waits for the promise, and the caller closes it. */
  readonly onConfirm: (path: string) => Promise<void>;
  readonly onCancel: () => void;
}

/** Lets the person pick a folder of this computer, by opening one after the other. */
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
        <Button icon="externalLink" disabled={current === undefined} className={styles.show} onClick={show}>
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
            {/* The second half of a double click would open a folder of the next list. */}
            <button type="button" onClick={({ detail }) => detail < 2 && open(path)}>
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

const reportFailure = (error: unknown) => reportErrorToast(error, { fallbackTitle: t.failed() });

interface Shown {
  readonly listing?: FolderListing;
  /** The drives are listed, and not the folder that was listed before. */
  readonly isAtDrives: boolean;
  readonly hasFallenBack: boolean;
}

/** Lists folders, beginning with the given one, or with the person's home folder if that is gone. */
function useFolderListing(startPath: string | undefined) {
  const [shown, setShown] = useState<Shown>({ isAtDrives: false, hasFallenBack: false });
  const latest = useRef<AbortController>(undefined);

  const list = useCallback(async (path: string, hasFallenBack = false) => {
    latest.current?.abort();
    const run = new AbortController();
    latest.current = run;
    try {
      const listing = await callBackend("listFolders", { query: path ? { path } : {} }, { signal: run.signal });
      if (!run.signal.aborted) setShown({ listing, isAtDrives: false, hasFallenBack });
    } catch (error) {
      // Another folder was requested meanwhile, or the dialog has closed.
      if (!run.signal.aborted) throw error;
    }
  }, []);

  /** Opens a folder. If it can't be listed, the present one stays. */
  function open(path: string) {
    if (path === MY_COMPUTER) setShown((before) => ({ ...before, isAtDrives: true }));
    else void list(path).catch(reportFailure);
  }

  useEffect(() => {
    list(startPath ?? "")
      .catch((error) => (startPath ? list("", true) : Promise.reject(error)))
      .catch(reportFailure);
    return () => latest.current?.abort();
  }, [startPath, list]);
  return { ...shown, open };
}
