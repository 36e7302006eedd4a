import { useEffect } from "react";
import type { AgentRecord } from "../../../../shared/conversation/index.ts";
import { Button, IconButton, Spinner } from "../../../ui-kit/index.ts";
import { AgentAvatar } from "../../agents/index.ts";
import { CONNECTORS_PATH, navigateTo } from "../../base/index.ts";
import {
  ConnectorIcon,
  connect,
  connectService,
  serviceCatalogue,
  serviceNamed,
  setEnabled,
} from "../../extensions/index.ts";
import { t } from "../texts.ts";
import styles from "./connectors.module.css";
import type { MissingConnector } from "./missing.ts";

/**
 * A button for the next step towards using a connector. One that needs a program or an address leads to its settings.
 */
function NextStep({ name, connector }: MissingConnector) {
  const { services } = serviceCatalogue.useCatalogue();
  useEffect(serviceCatalogue.follow, []);
  const step = (label: string, run: () => void) => (
    <Button variant="link" className={styles.act} aria-label={`${label} ${name}`} onClick={run}>
      {label}
    </Button>
  );
  // Lost credentials must be entered again before anything else.
  if (!connector || connector.credentialState === "missing") {
    const service = serviceNamed(services, connector ? connector.catalogKey : name);
    if (service) return step(t.connect(), () => void connectService(service));
    return step(connector ? t.connect() : t.addConnector(), () => navigateTo(CONNECTORS_PATH));
  }
  const { id, status, enabled } = connector;
  if (status === "connecting") return <Spinner size={14} />;
  if (status === "connected" && !enabled) return step(t.enableConnector(), () => void setEnabled(id, true));
  return step(status === "connection_failed" ? t.reconnect() : t.connect(), async () => {
    if (!enabled) await setEnabled(id, true);
    await connect(id);
  });
}

interface ConnectorPromptProps {
  readonly agent: AgentRecord;
  readonly missing: readonly MissingConnector[];
  readonly onDismiss: () => void;
}

/** Offers the connectors that the chosen agent needs for its work. */
export function ConnectorPrompt({ agent, missing, onDismiss }: ConnectorPromptProps) {
  return (
    <section aria-label={t.neededConnectors()} className={styles.prompt}>
      <AgentAvatar agent={agent} size={24} />
      <span className={styles.promptText}>{t.needsConnectors({ name: agent.displayName })}</span>
      {missing.map((one) => (
        <span key={one.name} className={styles.needed}>
          <ConnectorIcon iconUrl={one.connector?.iconUrl ?? ""} name={one.name} size={18} />
          <span className={styles.name} title={one.name}>
            {one.name}
          </span>
          <NextStep {...one} />
        </span>
      ))}
      <IconButton icon="close" size="xs" label={t.withoutConnectors()} onClick={onDismiss} />
    </section>
  );
}
