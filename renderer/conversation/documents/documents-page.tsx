/** The page for presentations and workbooks of the person's own, with a tab for each open document. */
import type { SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { Button, EmptyState, Icon, toast } from "../../ui-kit/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { useModels } from "../models/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { type PanelTab, TabbedPanel } from "../panel/index.ts";
import { ListScreen } from "../screen-kit/index.ts";
import { CoWriteButton, surfaceControl } from "../slides/index.ts";
import { type DocumentEditors, openOwnFile } from "../surfaces/index.ts";
import styles from "./documents.module.css";
import { closeOwnDocument, hasDied, showOwnDocument, useOpenDocuments } from "./own-documents.ts";
import { RecentDocuments } from "./recent-documents.tsx";
import { StartDocuments } from "./starting.tsx";
import { t } from "./texts.ts";

function FrontDoor() {
  const hasModel = useModels(({ models }) => models.length > 0);
  return (
    <ListScreen title={t.title()} description={t.description()} isWide>
      <div className={styles.start}>
        <StartDocuments />
        {hasModel && surfaceControl() && <CoWriteButton />}
      </div>
      <RecentDocuments />
    </ListScreen>
  );
}

/**
 * Opens a document again whose editor is gone. The editor then offers what was unsaved at a crash, even if the document
 * never had a file.
 */
async function reopen(editors: DocumentEditors, surface: SurfaceSnapshot): Promise<void> {
  const { kind, client } = editors;
  try {
    if (surface.path === undefined) {
      await invokeDesktopChannel("documents.create", { kind });
      await closeOwnDocument(editors, surface);
    } else if (!(await openOwnFile(client, surface.path))) toast(t.gone(), { tone: "warning" });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.notOpened() });
  }
}

/** Stands in for an editor that is gone. */
function Closed({ surface, onReopen }: { readonly surface: SurfaceSnapshot; readonly onReopen: () => void }) {
  const [title, description] = hasDied(surface) ? [t.died(), t.diedHint()] : [t.closed(), t.reclaimed()];
  const action = <Button onClick={onReopen}>{t.reopen()}</Button>;
  return <EmptyState icon="file" title={title} description={description} action={action} className={styles.closed} />;
}

export function DocumentsPage() {
  const { documents, shownId = "" } = useOpenDocuments();
  if (documents.length === 0) return <FrontDoor />;
  const door: PanelTab = {
    id: "",
    title: t.title(),
    icon: <Icon name="home" />,
    activate: () => showOwnDocument(undefined),
    content: () => <FrontDoor />,
  };
  const open = documents.map(
    ({ surface, editors }): PanelTab => ({
      id: surface.surfaceId,
      title: surface.title,
      icon: editors.icon,
      dirty: surface.dirty && !surface.reclaimed,
      activate() {
        showOwnDocument(surface.surfaceId);
        if (surface.reclaimed) void reopen(editors, surface);
      },
      close: () => closeOwnDocument(editors, surface),
      content: () =>
        surface.reclaimed || hasDied(surface) ? (
          <Closed surface={surface} onReopen={() => reopen(editors, surface)} />
        ) : (
          <editors.View surface={surface} />
        ),
    }),
  );
  return <TabbedPanel tabs={[door, ...open]} activeId={shownId} actions={null} className={styles.page} />;
}
