import { useEffect, useState } from "react";
import type { ConnectorTool, McpConnector } from "../../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../../shared/index.ts";
import { Button, Dialog, EmptyState, TextInput } from "../../../../ui-kit/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { describeError } from "../../../notices/index.ts";
import { PageLoadingFallback } from "../../../screen-kit/index.ts";
import { t } from "./texts.ts";
import { ToolTrial } from "./tool-trial.tsx";
import styles from "./tools.module.css";

type Loaded = { readonly tools: readonly ConnectorTool[] } | { readonly failure: string };

const SEARCHED_FROM = 8;

function ToolBrowser({
  connectorId,
  tools,
}: {
  readonly connectorId: string;
  readonly tools: readonly ConnectorTool[];
}) {
  const [search, setSearch] = useState("");
  const [chosen, setChosen] = useState(tools[0]);
  const found = tools.filter(({ name, description }) => isFoundIn([name, description], search));
  if (!chosen) return <EmptyState icon="plug" title={t.none()} className={styles.whole} />;
  return (
    <div className={styles.browser}>
      <nav className={styles.list}>
        {tools.length >= SEARCHED_FROM && (
          <TextInput
            icon="search"
            label={t.search()}
            placeholder={t.search()}
            value={search}
            onValueChange={setSearch}
          />
        )}
        <ul>
          {found.map((tool) => (
            <li key={tool.name}>
              <button
                type="button"
                title={tool.name}
                aria-current={tool.name === chosen.name || undefined}
                onClick={() => setChosen(tool)}
              >
                {tool.name}
              </button>
            </li>
          ))}
        </ul>
        {found.length === 0 && <p className={styles.about}>{t.noneFound()}</p>}
      </nav>
      <ToolTrial key={chosen.name} connectorId={connectorId} tool={chosen} />
    </div>
  );
}

interface ToolsDialogProps {
  readonly connector: McpConnector;
  readonly onClose: () => void;
}

export function ToolsDialog({ connector: { id, name }, onClose }: ToolsDialogProps) {
  const [loaded, setLoaded] = useState<Loaded>();
  async function load() {
    setLoaded(undefined);
    try {
      setLoaded({ tools: await callBackend("connectorTools", { params: { id } }) });
    } catch (error) {
      setLoaded({ failure: describeError(error).message });
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each connector
  useEffect(() => void load(), [id]);
  return (
    <Dialog title={t.title({ name })} width={880} onClose={onClose}>
      {!loaded && (
        <div className={styles.whole}>
          <PageLoadingFallback />
        </div>
      )}
      {loaded && "failure" in loaded && (
        <EmptyState
          icon="error"
          title={t.loadFailed()}
          description={loaded.failure}
          action={<Button onClick={load}>{t.retry()}</Button>}
          className={styles.whole}
        />
      )}
      {loaded && "tools" in loaded && <ToolBrowser connectorId={id} tools={loaded.tools} />}
    </Dialog>
  );
}
