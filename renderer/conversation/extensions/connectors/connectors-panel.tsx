import { useEffect, useState } from "react";
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { Button, EmptyState, NoSearchResultsState, showDialog } from "../../../ui-kit/index.ts";
import { CardGrid } from "../../frame/card-grid.tsx";
import { NotLoaded } from "../../frame/not-loaded.tsx";
import { ExtensionPageActions } from "../page-actions.tsx";
import { ConnectorCard } from "./connector-card.tsx";
import { ConnectorDialog } from "./connector-dialog.tsx";
import { loadConnectors, useConnectors } from "./connector-store.ts";
import styles from "./connectors.module.css";
import { ImportDialog } from "./import-dialog.tsx";
import { t } from "./texts.ts";

const VIEWS = ["all", "connectedOnes", "others"] as const;
type View = (typeof VIEWS)[number];

function isOfView({ status }: McpConnector, view: View): boolean {
  return view === "all" || (view === "connectedOnes") === (status === "connected");
}

const addConnector = () => void showDialog((close) => <ConnectorDialog onClose={close} />);
const importConnectors = () => void showDialog((close) => <ImportDialog onClose={close} />);

function AddButtons() {
  return (
    <div className={styles.buttons}>
      <Button icon="fileJson" onClick={importConnectors}>
        {t.import()}
      </Button>
      <Button variant="primary" icon="add" onClick={addConnector}>
        {t.add()}
      </Button>
    </div>
  );
}

export function ConnectorsPanel() {
  const { connectors, status } = useConnectors();
  const [view, setView] = useState<View>("all");
  const [search, setSearch] = useState("");
  useEffect(() => void loadConnectors(), []);
  if (status !== "ready") return <NotLoaded status={status} failure={t.loadFailed()} load={loadConnectors} />;
  if (connectors.length === 0) {
    return (
      <EmptyState
        icon="plug"
        title={t.none()}
        description={t.noneText()}
        action={<AddButtons />}
        className={styles.empty}
      />
    );
  }
  const ofView = connectors.filter((connector) => isOfView(connector, view));
  const found = ofView.filter(({ name, description }) => isFoundIn([name, description ?? ""], search));
  return (
    <>
      <ExtensionPageActions
        label={t.view()}
        items={VIEWS.map((value) => ({ value, label: t[value]() }))}
        value={view}
        onChange={setView}
        search={search}
        onSearchChange={setSearch}
        searchLabel={t.search()}
      >
        <AddButtons />
      </ExtensionPageActions>
      {found.length > 0 && (
        <CardGrid>
          {found.map((connector) => (
            <ConnectorCard key={connector.id} connector={connector} />
          ))}
        </CardGrid>
      )}
      {found.length === 0 && ofView.length > 0 && (
        <NoSearchResultsState className={styles.empty} onClear={() => setSearch("")} />
      )}
      {ofView.length === 0 && (
        <EmptyState
          icon="plug"
          title={view === "connectedOnes" ? t.noneConnected() : t.noneOther()}
          className={styles.empty}
        />
      )}
    </>
  );
}
