import { MCP_CONNECTOR_ERROR_MESSAGES as TEXTS } from "../../shared/conversation/index.ts";
import { withDeadline } from "../../shared/index.ts";
import { type Backend, type Handlers, refuse } from "../base/index.ts";
import { connectorCatalogue, connectorFor, serviceOf } from "./catalogue.ts";
import { addConnector, changeConnector } from "./changes.ts";
import { connectorForPages, connectorsForPages, publishConnectors } from "./connections.ts";
import { debugTool } from "./debugging.ts";
import { checkedIcon, iconResponse, saveIcon } from "./icons.ts";
import { connectorsIn } from "./import.ts";
import { beginLogin } from "./logging-in.ts";
import { allConnectors, connectorById, noteOnConnector, removeConnector } from "./records.ts";
import { deletePermissionsFor } from "./tool-places.ts";

/**
 * How long a request waits for a connection. Programs that are downloaded at their first start take longer, and pages
 * are notified of the result later.
 */
const CONNECTING_MS = 8000;

/** Waits for a connection, and returns its state when it has succeeded, has failed or takes too long. */
async function connected(backend: Backend, id: string) {
  noteOnConnector(backend, id, { isWanted: true });
  await withDeadline(backend.connectors.connect(backend, id), CONNECTING_MS, () => {});
  return connectorForPages(backend, id);
}

export const CONNECTOR_ROUTES = {
  connectors: connectorsForPages,

  connectorCatalogue,

  async installConnector(backend, { params: { catalogKey }, body: { values } }) {
    const { authKind } = serviceOf(catalogKey);
    const fields = connectorFor(catalogKey, values);
    const keys = await backend.keys.unlock();
    const known = allConnectors(backend).find((connector) => connector.catalogKey === catalogKey);
    const id = backend.store.transaction(() => {
      if (!known) return addConnector(backend, keys, fields, { catalogKey, authKind }).id;
      changeConnector(backend, keys, known.id, fields);
      return known.id;
    });
    await backend.connectors.disconnect(id);
    return connected(backend, id);
  },

  async createConnector(backend, { body: { icon, ...fields } }) {
    const [keys, picture] = await Promise.all([backend.keys.unlock(), icon && checkedIcon(icon)]);
    const { id } = backend.store.transaction(() => {
      const connector = addConnector(backend, keys, fields);
      if (picture) saveIcon(backend, connector.id, picture);
      return connector;
    });
    return connected(backend, id);
  },

  async changeConnector(backend, { params: { id }, body: { icon, ...fields } }) {
    const [keys, picture] = await Promise.all([backend.keys.unlock(), icon && checkedIcon(icon)]);
    const { catalogKey } = connectorById(backend, id);
    const isMore = picture !== undefined || Object.keys(fields).some((field) => field !== "enabled");
    if (catalogKey && isMore) refuse("CONNECTOR_INVALID", { error: TEXTS.builtinConnectorCannotBeModified });
    const isOther = backend.store.transaction(() => {
      if (picture) saveIcon(backend, id, picture);
      return changeConnector(backend, keys, id, fields);
    });
    publishConnectors(backend);
    if (!isOther || !connectorById(backend, id).isWanted) return connectorForPages(backend, id);
    await backend.connectors.disconnect(id);
    return connected(backend, id);
  },

  async deleteConnector(backend, { params: { id } }) {
    connectorById(backend, id);
    backend.store.transaction(() => {
      removeConnector(backend, id);
      deletePermissionsFor(backend, id);
    });
    publishConnectors(backend);
    backend.connectors.logins.get(id)?.();
    await backend.connectors.disconnect(id);
    return { ok: true };
  },

  authorizeConnector: (backend, { params: { id } }) => beginLogin(backend, id),

  async disconnectConnector(backend, { params: { id } }) {
    connectorById(backend, id);
    noteOnConnector(backend, id, { isWanted: false });
    await backend.connectors.disconnect(id);
    publishConnectors(backend);
    return connectorForPages(backend, id);
  },

  async reconnectConnector(backend, { params: { id } }) {
    connectorById(backend, id);
    await backend.connectors.disconnect(id);
    return connected(backend, id);
  },

  async importConnectors(backend, { body: { config } }) {
    const inputs = connectorsIn(config);
    const taken = new Set(allConnectors(backend).map(({ name }) => name));
    const conflicts = inputs.map(({ name }) => name).filter((name) => taken.has(name));
    if (conflicts.length > 0)
      refuse("CONNECTOR_NAME_TAKEN", { error: `${TEXTS.connectorNamesConflict}：${conflicts.join("、")}` });
    const keys = await backend.keys.unlock();
    const added = backend.store.transaction(() => inputs.map((input) => addConnector(backend, keys, input)));
    return Promise.all(added.map(({ id }) => connected(backend, id)));
  },

  connectorIcon: (backend, { params: { id } }) => iconResponse(backend, id),

  connectorTools(backend, { params: { id } }) {
    connectorById(backend, id);
    const server = backend.connectors.serverOf(id) ?? refuse("CONNECTOR_NOT_READY");
    return [...server.tools];
  },

  debugConnectorTool: (backend, { params: { id }, body }, http) =>
    debugTool(backend, id, body.tool, body.arguments, http.req.raw.signal),
} satisfies Partial<Handlers>;
