import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { toast } from "../../../ui-kit/index.ts";
import { describeMcpConnectionFailure } from "./failure-hints.ts";
import { showLogin } from "./login-dialog.tsx";
import { t } from "./texts.ts";

/** Tells the person whether a connector works after it was saved or connected. `failure` is the title if it doesn't. */
export function announceConnection(connector: McpConnector, failure: string): void {
  const { name, status, statusMessage, toolCount, credentialState } = connector;
  if (status === "connected")
    toast(t.foundTools({ count: toolCount }), { tone: "success", title: t.nowConnected({ name }), duration: 3000 });
  else if (status === "connecting") toast(t.connectingText(), { title: t.nowConnecting({ name }), duration: 5000 });
  else if (status === "disconnected") toast(t.nowSaved({ name }), { tone: "success", duration: 3000 });
  else if (credentialState === "authorization_required")
    toast(t.needsLogin(), {
      tone: "warning",
      title: failure,
      action: { label: t.authorize(), run: () => showLogin(connector) },
    });
  else toast(describeMcpConnectionFailure(statusMessage), { tone: "warning", title: failure });
}
