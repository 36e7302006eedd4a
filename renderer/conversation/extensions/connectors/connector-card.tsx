import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { Button, Spinner, Switch, showDialog, Tag } from "../../../ui-kit/index.ts";
import { Card } from "../../screen-kit/index.ts";
import { serviceCatalogue } from "./catalogue/catalogue-store.ts";
import { showConnectorSkills } from "./catalogue/connector-skills.tsx";
import { showCredentials } from "./catalogue/credential-dialog.tsx";
import { t as catalogue } from "./catalogue/texts.ts";
import { connectorStatusActions, handlersFor, setEnabled } from "./connector-actions.ts";
import { ConnectorDialog } from "./connector-dialog.tsx";
import { ConnectorIcon } from "./connector-icon.tsx";
import styles from "./connectors.module.css";
import { describeMcpConnectionFailure, shortFailure } from "./failure-hints.ts";
import { t } from "./texts.ts";
import { ToolsDialog } from "./tools/tools-dialog.tsx";

const COLORS = { connected: "green", connecting: "blue", disconnected: "default", connection_failed: "red" } as const;

/** Opens the settings of a connector. One from the catalogue only has credentials to enter again, or nothing. */
function useEditing(connector: McpConnector): (() => void) | undefined {
  const { services } = serviceCatalogue.useCatalogue();
  if (connector.type !== "builtin")
    return () => void showDialog((close) => <ConnectorDialog existing={connector} onClose={close} />);
  const service = services.find(({ catalogKey }) => catalogKey === connector.catalogKey);
  return service && service.fields.length > 0 ? () => showCredentials(service) : undefined;
}

export function ConnectorCard({ connector }: { readonly connector: McpConnector }) {
  const { id, name, description, iconUrl, status, statusMessage, transport, toolCount, enabled } = connector;
  const needsLogin = connector.credentialState === "authorization_required";
  const hasFailed = status === "connection_failed" && !needsLogin;
  const text = needsLogin ? t.needsLogin() : (hasFailed && shortFailure(connector)) || description || t.noDescription();
  const edit = useEditing(connector);
  const showTools = () => void showDialog((close) => <ToolsDialog connector={connector} onClose={close} />);
  return (
    <Card
      picture={<ConnectorIcon iconUrl={iconUrl} name={name} />}
      name={name}
      badges={
        <>
          {needsLogin ? <Tag color="orange">{t.toAuthorize()}</Tag> : <Tag color={COLORS[status]}>{t[status]()}</Tag>}
          <Tag>{transport === "stdio" ? t.local() : t.remote()}</Tag>
        </>
      }
      toggle={
        <Switch aria-label={t.enable({ name })} checked={enabled} onChange={(checked) => setEnabled(id, checked)} />
      }
      isOff={!enabled}
      text={
        <span
          title={hasFailed ? describeMcpConnectionFailure(statusMessage) : text}
          className={hasFailed ? styles.failure : undefined}
        >
          {text}
        </span>
      }
      actions={
        <>
          {status === "connecting" && <Spinner size={14} />}
          {status === "connected" && (
            <Button variant="link" onClick={showTools}>
              {t.tools({ count: toolCount })}
            </Button>
          )}
          {connector.skills && connector.skills.length > 0 && (
            <Button variant="link" onClick={() => showConnectorSkills(connector)}>
              {catalogue.skills({ count: connector.skills.length })}
            </Button>
          )}
          {connectorStatusActions(connector, handlersFor(connector, edit)).map(({ label, run }) => (
            <Button key={label} variant="ghost" onClick={run}>
              {label}
            </Button>
          ))}
        </>
      }
    />
  );
}
