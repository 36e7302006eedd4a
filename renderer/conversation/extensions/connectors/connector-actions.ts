/** The actions on connectors. Each tells the person how it went. */
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { confirm, toast } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { navigateTo, PATHS } from "../../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../../chat/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { serviceCatalogue } from "./catalogue/catalogue-store.ts";
import { announceConnection } from "./connection-toast.ts";
import { loadConnectors, mark, showChanged, useConnectors } from "./connector-store.ts";
import { askAiToDiagnoseConnector } from "./diagnosis.ts";
import { showLogin } from "./login-dialog.tsx";
import { t } from "./texts.ts";

interface Action {
  readonly label: string;
  readonly run: () => void;
}

interface ActionHandlers {
  readonly remove: () => void;
  /** Opens the settings. Absent if the connector has none. */
  readonly edit?: (() => void) | undefined;
  readonly disconnect: () => void;
  readonly tryOut: () => void;
  readonly connect: () => void;
  readonly diagnose: () => void;
  readonly cancel: () => void;
}

export function connectorNeedsReauthorization({ credentialState }: Pick<McpConnector, "credentialState">): boolean {
  return credentialState === "missing" || credentialState === "authorization_required";
}

export function connectorStatusActions(
  connector: Pick<McpConnector, "type" | "authKind" | "status" | "credentialState">,
  handlers: ActionHandlers,
): Action[] {
  const { type, status } = connector;
  const remove = { label: t.delete(), run: handlers.remove };
  const configure = handlers.edit ? [{ label: t.configure(), run: handlers.edit }] : [];
  const disconnect = { label: t.disconnect(), run: handlers.disconnect };
  const tryOut = { label: t.tryOut(), run: handlers.tryOut };
  const connecting = (label: string) => ({ label, run: handlers.connect });
  // This connector uses the person's account of the program, and so has no login or settings of its own.
  if (connector.authKind === "norvane_session") return [status === "connected" ? disconnect : connecting(t.connect())];
  if (type === "system") {
    if (status === "connected") return [disconnect, ...configure, tryOut];
    return status === "connecting" ? [] : [...configure, connecting(t.connect())];
  }
  // A server may allow any connection, but require a login for some of its tools.
  const isWhole = connector.status === "connected" && connector.credentialState !== "authorization_required";
  if (isWhole) return type === "builtin" ? [remove, disconnect, ...configure, tryOut] : [remove, ...configure];
  if (status === "connected") return [remove, ...configure, connecting(t.authorize())];
  if (connectorNeedsReauthorization(connector)) return [remove, ...configure, connecting(t.renew())];
  if (status === "disconnected") return [remove, ...configure, connecting(t.connect())];
  if (status === "connection_failed")
    return [remove, { label: t.diagnose(), run: handlers.diagnose }, ...configure, connecting(t.reconnect())];
  return [{ label: t.cancel(), run: handlers.cancel }];
}

/** Connects a connector, and tells the person how that went. If the server requires a login, its page is opened. */
export async function connect(id: string): Promise<void> {
  const known = useConnectors.getState().connectors.find((one) => one.id === id);
  if (known?.credentialState === "authorization_required") return showLogin(known);
  mark(id, { status: "connecting", statusMessage: null });
  try {
    const connector = await callBackend("reconnectConnector", { params: { id } });
    showChanged(connector);
    announceConnection(connector, t.connectFailed());
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.connectFailed() });
    await loadConnectors();
  }
}

export async function disconnect(id: string): Promise<void> {
  await take(callBackend("disconnectConnector", { params: { id } }), t.disconnectFailed());
}

/** Allows or forbids agents to use a connector. The switch moves at once, and back if the backend refuses. */
export async function setEnabled(id: string, enabled: boolean): Promise<void> {
  mark(id, { enabled });
  await take(callBackend("changeConnector", { params: { id }, body: { enabled } }), t.saveFailed());
}

async function take(change: Promise<McpConnector>, fallbackTitle: string): Promise<void> {
  try {
    showChanged(await change);
  } catch (error) {
    reportErrorToast(error, { fallbackTitle });
    await loadConnectors();
  }
}

export async function removeConnector({ id, name }: McpConnector): Promise<void> {
  const question = { title: t.deleteTitle({ name }), message: t.deleteText(), confirmLabel: t.delete(), danger: true };
  if (!(await confirm(question))) return;
  try {
    await callBackend("deleteConnector", { params: { id } });
    toast(t.deleted({ name }), { tone: "success" });
    void serviceCatalogue.load();
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.deleteFailed() });
  }
  await loadConnectors();
}

/** Opens a new thread with a request for this connector, which the person only has to complete. */
function tryOutConnector({ name }: McpConnector): void {
  const text = t.tryOutText({ name, blank: `{{${t.tryOutTopic()}}}` });
  setPendingChatInsert({ threadId: NEW_THREAD, text, replaceAll: true, isTemplate: true });
  navigateTo(PATHS.home);
}

export function handlersFor(connector: McpConnector, edit: (() => void) | undefined): ActionHandlers {
  const { id, credentialState } = connector;
  return {
    edit,
    remove: () => void removeConnector(connector),
    disconnect: () => void disconnect(id),
    tryOut: () => tryOutConnector(connector),
    connect() {
      // Lost credentials must be entered again before anything else.
      if (credentialState === "missing" && edit) edit();
      else void connect(id);
    },
    diagnose: () => askAiToDiagnoseConnector(connector),
    cancel: () => void disconnect(id),
  };
}
