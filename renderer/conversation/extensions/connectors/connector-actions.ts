/** What a person does to a connector. Each reports how it went. */
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { confirm, toast } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { tellConnection } from "./connection-toast.ts";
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
  readonly edit: () => void;
  readonly connect: () => void;
  readonly diagnose: () => void;
  readonly cancel: () => void;
}

export function connectorNeedsReauthorization({ credentialState }: Pick<McpConnector, "credentialState">): boolean {
  return credentialState === "missing" || credentialState === "authorization_required";
}

export function connectorStatusActions(
  connector: Pick<McpConnector, "status" | "credentialState">,
  handlers: ActionHandlers,
): Action[] {
  const remove = { label: t.delete(), run: handlers.remove };
  const configure = { label: t.configure(), run: handlers.edit };
  const connecting = (label: string) => ({ label, run: handlers.connect });
  // A server may let anyone connect, and want a login for some of its tools.
  const isWhole = connector.status === "connected" && connector.credentialState !== "authorization_required";
  if (isWhole) return [remove, configure];
  if (connectorNeedsReauthorization(connector)) return [remove, configure, connecting(t.renew())];
  if (connector.status === "disconnected") return [remove, configure, connecting(t.connect())];
  if (connector.status === "connection_failed")
    return [remove, { label: t.diagnose(), run: handlers.diagnose }, configure, connecting(t.reconnect())];
  return [{ label: t.cancel(), run: handlers.cancel }];
}

/** Tells how it went, also when it has worked. A server that wants a login is asked for its page. */
export async function connect(id: string): Promise<void> {
  const known = useConnectors.getState().connectors.find((one) => one.id === id);
  if (known?.credentialState === "authorization_required") return showLogin(known);
  mark(id, { status: "connecting", statusMessage: null });
  try {
    const connector = await callBackend("reconnectConnector", { params: { id } });
    showChanged(connector);
    tellConnection(connector, t.connectFailed());
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.connectFailed() });
    await loadConnectors();
  }
}

export async function disconnect(id: string): Promise<void> {
  await take(callBackend("disconnectConnector", { params: { id } }), t.disconnectFailed());
}

/** Whether agents may use it. The switch moves at once, and back when the backend refuses. */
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
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.deleteFailed() });
  }
  await loadConnectors();
}

export function handlersFor(connector: McpConnector, edit: () => void): ActionHandlers {
  const { id, credentialState } = connector;
  return {
    edit,
    remove: () => void removeConnector(connector),
    connect() {
      // What is lost has to be entered again first.
      if (credentialState === "missing") edit();
      else void connect(id);
    },
    diagnose: () => askAiToDiagnoseConnector(connector),
    cancel: () => void disconnect(connector.id),
  };
}
