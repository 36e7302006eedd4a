import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { Button, Spinner, Switch } from "../../../ui-kit/index.ts";
import {
  askAiToDiagnoseConnector,
  ConnectorIcon,
  connect,
  connectorNeedsReauthorization,
  disconnect,
  setEnabled,
  shortFailure,
} from "../../extensions/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./connectors.module.css";

interface ConnectorRowProps {
  readonly connector: McpConnector;
  /** Is called when the person's choice leads to another screen or dialog. */
  readonly onLeave: () => void;
}

export function ConnectorRow({ connector, onLeave }: ConnectorRowProps) {
  const { id, name, description, iconUrl, status, toolCount, enabled } = connector;
  const needsLogin = connectorNeedsReauthorization(connector);
  const wantsLogin = connector.credentialState === "authorization_required";
  const hasFailed = status === "connection_failed";
  const canConnect = wantsLogin || hasFailed || status === "disconnected";
  const connectLabel = (wantsLogin && t.authorize()) || (hasFailed ? t.reconnect() : t.connect());
  const remarks = {
    connected: t.connectorTools({ n: toolCount }),
    connecting: t.connecting(),
    connection_failed: shortFailure(connector) || t.connectionFailed(),
    disconnected: description ?? t.notConnected(),
  };
  const remark = wantsLogin && status !== "connecting" ? t.wantsLogin() : remarks[status];
  return (
    <div className={menus.row}>
      <ConnectorIcon iconUrl={iconUrl} name={name} size={20} />
      <span className={styles.name} title={name}>
        {name}
      </span>
      <span className={`${menus.remark} ${styles.remark}`} title={remark} data-failed={hasFailed || undefined}>
        {remark}
      </span>
      {hasFailed && !needsLogin && (
        <Button
          variant="link"
          className={styles.act}
          aria-label={`${t.diagnose()} ${name}`}
          onClick={() => {
            onLeave();
            askAiToDiagnoseConnector(connector);
          }}
        >
          {t.diagnose()}
        </Button>
      )}
      {status === "connecting" ? (
        <>
          <Spinner size={14} />
          <Button variant="link" className={styles.act} onClick={() => disconnect(id)}>
            {t.cancel()}
          </Button>
        </>
      ) : (
        canConnect && (
          <Button
            variant="link"
            className={styles.act}
            aria-label={`${connectLabel} ${name}`}
            onClick={() => {
              if (needsLogin) onLeave();
              void connect(id);
            }}
          >
            {connectLabel}
          </Button>
        )
      )}
      {status === "connected" && (
        <Switch aria-label={t.allowConnector({ name })} checked={enabled} onChange={(next) => setEnabled(id, next)} />
      )}
    </div>
  );
}
