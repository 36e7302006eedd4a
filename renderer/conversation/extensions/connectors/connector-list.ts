/** What other parts of the page do with connectors. Each reports its own failures. */
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { tellConnection } from "./connection-toast.ts";
import { loadConnectors, mark, showChanged, useConnectors } from "./connector-store.ts";
import { showLogin } from "./login-dialog.tsx";
import { t } from "./texts.ts";

export { loadConnectors, useConnectors } from "./connector-store.ts";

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
