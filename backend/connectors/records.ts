/** Stores the person's connectors. Their secrets are stored together with the providers' keys. */
import type {
  ConfigItem,
  ConnectorAuthKind,
  ConnectorTransport,
  CredentialState,
  McpConnector,
} from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import type { UnlockedKeys } from "../store/index.ts";
import type { ConnectionState } from "./connections.ts";
import { loginRef } from "./server-login.ts";

export interface StoredConnector {
  readonly id: string;
  /** The connector's entry in the catalogue. This and the next field are only set if it was added from there. */
  readonly catalogKey?: string;
  readonly authKind?: ConnectorAuthKind;
  readonly name: string;
  readonly description: string | null;
  readonly transport: ConnectorTransport;
  readonly timeoutMs: number;
  readonly command: string | null;
  readonly args: readonly string[];
  readonly url: string | null;
  /** The environment variables without sensitive values. The same applies to the headers. */
  readonly env: readonly ConfigItem[];
  readonly headers: readonly ConfigItem[];
  readonly enabled: boolean;
  /** Whether the person wants the connector to be connected, including after a restart. */
  readonly isWanted: boolean;
  readonly toolCount: number;
  readonly lastCheckedAt: number;
  readonly createdAt: number;
  readonly updatedAt: number;
}

/** The connectors, with the oldest first. */
export function allConnectors({ store }: Backend): StoredConnector[] {
  return store.records("SELECT record FROM connectors ORDER BY position");
}

export function findConnector({ store }: Backend, id: string): StoredConnector | undefined {
  return store.records<StoredConnector>("SELECT record FROM connectors WHERE id = ?", id)[0];
}

export function connectorById(backend: Backend, id: string): StoredConnector {
  return findConnector(backend, id) ?? refuse("CONNECTOR_NOT_FOUND");
}

export function saveConnector({ store }: Backend, connector: StoredConnector): void {
  store.save("connectors", connector);
}

/** Updates a connector, unless it has been deleted meanwhile. */
export function noteOnConnector(backend: Backend, id: string, change: Partial<StoredConnector>): void {
  const connector = findConnector(backend, id);
  if (connector) saveConnector(backend, { ...connector, ...change });
}

export function removeConnector({ store, keys }: Backend, id: string): void {
  store.run("DELETE FROM connectors WHERE id = ?", id);
  keys.forget(secretsRef(id));
  keys.forget(loginRef(id));
}

/** Secret values by "env" or "headers" and the item's key. */
type ConnectorSecrets = Readonly<Record<string, string>>;
type Field = "env" | "headers";

function secretsRef(id: string): string {
  return `connector ${id}`;
}

function secretName(field: Field, key: string): string {
  return `${field} ${key}`;
}

function readSecrets(keys: UnlockedKeys, id: string): ConnectorSecrets {
  return JSON.parse(keys.read(secretsRef(id)) ?? "{}");
}

/** Stores a connector. Its sensitive values are removed from the record and stored with the keys. */
export function saveWithSecrets(backend: Backend, keys: UnlockedKeys, connector: StoredConnector): void {
  const secrets: Record<string, string> = {};
  const withoutSecrets = (field: Field) =>
    connector[field].map(({ key, value, sensitive }): ConfigItem => {
      if (!sensitive) return { key, value: value ?? "", sensitive };
      if (value !== undefined) secrets[secretName(field, key)] = value;
      return { key, sensitive };
    });
  const stored = { ...connector, env: withoutSecrets("env"), headers: withoutSecrets("headers") };
  if (Object.keys(secrets).length > 0) keys.keep(secretsRef(connector.id), JSON.stringify(secrets));
  else backend.keys.forget(secretsRef(connector.id));
  saveConnector(backend, stored);
}

/** A connector with the values of its sensitive items, as far as these haven't been lost. */
export function withSecrets(keys: UnlockedKeys, connector: StoredConnector): StoredConnector {
  const secrets = readSecrets(keys, connector.id);
  const filledIn = (field: Field) =>
    connector[field].map((item): ConfigItem => {
      const value = item.sensitive ? secrets[secretName(field, item.key)] : item.value;
      return value === undefined ? item : { ...item, value };
    });
  return { ...connector, env: filledIn("env"), headers: filledIn("headers") };
}

export function credentialStateOf(keys: UnlockedKeys, connector: StoredConnector): CredentialState {
  const { env, headers } = withSecrets(keys, connector);
  const sensitive = [...env, ...headers].filter((item) => item.sensitive);
  if (sensitive.some(({ value }) => value === undefined)) return "missing";
  if (sensitive.length === 0) return "none";
  return keys.persist ? "kept" : "temporary";
}

export function forPages(
  backend: Backend,
  keys: UnlockedKeys,
  connector: StoredConnector,
  { needsLogin, ...state }: ConnectionState,
): McpConnector {
  const { isWanted: _, ...shown } = connector;
  const [iconChangedAt] = backend.store.values("SELECT icon_changed_at FROM connectors WHERE id = ?", connector.id);
  return {
    ...shown,
    ...state,
    type: connector.catalogKey === undefined ? "custom" : "builtin",
    args: [...connector.args],
    env: [...connector.env],
    headers: [...connector.headers],
    // The address changes with the icon, so that pages request it again.
    iconUrl: iconChangedAt ? `/api/mcp-connectors/${connector.id}/icon?at=${iconChangedAt}` : "",
    customIcon: Boolean(iconChangedAt),
    credentialState: needsLogin ? "authorization_required" : credentialStateOf(keys, connector),
  };
}
