/** One front door for presentations and workbooks. Those that are open have a tab beside it. */
import { Icon } from "../../ui-kit/index.ts";
import { useModels } from "../models/index.ts";
import { type PanelTab, TabbedPanel } from "../panel/index.ts";
import { ListScreen } from "../screen-kit/index.ts";
import { CoWriteButton, surfaceControl } from "../slides/index.ts";
import styles from "./documents.module.css";
import { showOwnDocument, useOpenDocuments } from "./own-documents.ts";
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
    ({ surface, editors: { icon, View, close } }): PanelTab => ({
      id: surface.surfaceId,
      title: surface.title,
      icon,
      dirty: surface.dirty,
      activate: () => showOwnDocument(surface.surfaceId),
      close: () => close(surface.surfaceId),
      content: () => <View surface={surface} />,
    }),
  );
  return <TabbedPanel tabs={[door, ...open]} activeId={shownId} actions={null} className={styles.page} />;
}
