/** Carries out a person's changes to their connectors. */
import { randomUUID } from "node:crypto";
import {
  type ConfigItem,
  type McpConnectorPatch,
  MCP_CONNECTOR_ERROR_MESSAGES as TEXTS,
} from "../../shared/conversation/index.ts";
import { renameRequiredConnector } from "../agents/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import type { UnlockedKeys } from "../store/index.ts";
import { checkConnector } from "./checks.ts";
import { allConnectors, connectorById, type StoredConnector, saveWithSecrets, withSecrets } from "./records.ts";
import { loginRef } from "./server-login.ts";
import { deletePermissionsFor } from "./tool-places.ts";

const URL_CHANGED = "服务器地址已更改，请重新输入敏感请求头的值";

type Fields = Omit<McpConnectorPatch, "icon">;

const EMPTY = { command: null, args: [], env: [], url: null, headers: [] } as const;

export function addConnector(
  backend: Backend,
  keys: UnlockedKeys,
  fields: Fields,
  origin: Pick<StoredConnector, "catalogKey" | "authKind"> = {},
): StoredConnector {
  const now = Date.now();
  const blank: StoredConnector = {
    ...EMPTY,
    ...origin,
    id: randomUUID(),
    name: "",
    description: null,
    transport: "stdio",
    timeoutMs: 60_000,
    enabled: true,
    isWanted: true,
    toolCount: 0,
    lastCheckedAt: 0,
    createdAt: now,
    updatedAt: now,
  };
  return keep(backend, keys, changed(blank, fields));
}

/** Changes a connector. Returns whether it has another server now, or its server is started or called differently. */
export function changeConnector(backend: Backend, keys: UnlockedKeys, id: string, fields: Fields): boolean {
  const before = withSecrets(keys, connectorById(backend, id));
  const after = keep(backend, keys, { ...changed(before, fields), updatedAt: Date.now() });
  if (after.name !== before.name) renameRequiredConnector(backend, before.name, after.name);
  const reach = ({ transport, command, args, url }: StoredConnector) => JSON.stringify([transport, command, args, url]);
  const means = ({ env, headers, timeoutMs }: StoredConnector) => JSON.stringify([env, headers, timeoutMs]);
  const isOther = reach(before) !== reach(after);
  if (isOther) {
    deletePermissionsFor(backend, id);
    // An unfinished login is cancelled, too, since its token would be sent to the new server.
    backend.connectors.logins.get(id)?.();
    backend.keys.forget(loginRef(id));
  }
  return isOther || means(before) !== means(after);
}

function changed(before: StoredConnector, { transport = before.transport, ...fields }: Fields): StoredConnector {
  // The fields of the other transport are removed.
  const base = transport === before.transport ? before : { ...before, ...EMPTY };
  const { name, description, timeoutMs, enabled, command, args, env, url, headers } = fields;
  const nextUrl = url?.trim() ?? base.url;
  const nextHeaders = headers ?? base.headers;
  // Otherwise a new address could be used to read the secrets.
  if (base.url && nextUrl && originOf(base.url) !== originOf(nextUrl) && nextHeaders.some(isUnspoken(headers)))
    refuse("CONNECTOR_INVALID", { error: URL_CHANGED });
  return {
    ...base,
    transport,
    name: name?.trim() ?? base.name,
    description: description === undefined ? base.description : description?.trim() || null,
    timeoutMs: timeoutMs ?? base.timeoutMs,
    enabled: enabled ?? base.enabled,
    command: command?.trim() ?? base.command,
    args: args ?? base.args,
    env: env ? completed(env, base.env) : base.env,
    url: nextUrl,
    headers: headers ? completed(headers, base.headers) : base.headers,
  };
}

/** Tells whether a field is sensitive and wasn't entered with this change. */
function isUnspoken(entered: readonly ConfigItem[] = []) {
  return ({ key, sensitive }: ConfigItem) => sensitive && entered.find((item) => item.key === key)?.value === undefined;
}

function originOf(url: string): string {
  return URL.canParse(url) ? new URL(url).origin : url;
}

/** Fills in the values that the page has left out, which stay as they were. They stay secret. */
function completed(items: readonly ConfigItem[], before: readonly ConfigItem[]): ConfigItem[] {
  return items.map(({ key: typed, ...item }) => {
    const key = typed.trim();
    if (item.value !== undefined) return { ...item, key };
    const known = before.find((other) => other.key === key);
    if (!known?.sensitive || !item.sensitive) refuse("CONNECTOR_INVALID", { error: TEXTS.changedConfigValueRequired });
    return { ...known };
  });
}

function keep(backend: Backend, keys: UnlockedKeys, connector: StoredConnector): StoredConnector {
  checkConnector(connector);
  const others = allConnectors(backend).filter(({ id }) => id !== connector.id);
  if (others.some(({ name }) => name === connector.name)) refuse("CONNECTOR_NAME_TAKEN");
  saveWithSecrets(backend, keys, connector);
  return connector;
}
