/** Handles the conversation page's requests that only concern workbooks. */
import type { DesktopApp, Unsubscribe } from "@quorvel/desktop";
import { PPTX_SURFACE_CHANNELS, XLSX_SURFACE_CHANNELS } from "../../../shared/desktop/index.ts";
import { isOneOf } from "../../../shared/index.ts";
import {
  type AgentOpenRequests,
  allowsFrameUrl,
  type EditorRequests,
  HostedSurfaceControlRouter,
  MAIN_HOST,
  type ShellPage,
} from "../../editor-surface/index.ts";
import type { XlsxNativeHost } from "../host/index.ts";

interface Served extends ShellPage {
  readonly app: DesktopApp;
  readonly workbooks: XlsxNativeHost;
  readonly factChecks: EditorRequests;
  readonly opens: AgentOpenRequests;
}

export function serveControl({
  app,
  manager,
  workbooks,
  factChecks,
  opens,
  window,
  frontendUrl,
}: Served): Unsubscribe[] {
  const router = new HostedSurfaceControlRouter({
    manager,
    host: MAIN_HOST,
    noun: "XLSX",
    shellPageId: window.page.id,
    allowsFrameUrl: (url) => allowsFrameUrl({ frontendUrl }, url),
    handlers: {
      activate({ surface, focus }) {
        const snapshot = manager.activate(surface, { focus });
        // The thread's agents continue in the workbook that the person is looking at.
        workbooks.activateThreadBinding(manager.getHostedIdentity(surface, MAIN_HOST));
        return snapshot;
      },
      save({ surface }) {
        workbooks.pressSave(manager.getHostedIdentity(surface, MAIN_HOST));
        return null;
      },
      "register-thread"({ surface, threadId }) {
        workbooks.bindAgentThread(threadId, manager.getHostedIdentity(surface, MAIN_HOST));
        return null;
      },
      "expect-document"({ bounds }) {
        workbooks.prepareNextView(MAIN_HOST, bounds);
        return null;
      },
      "describe-view": async ({ surface }) =>
        (await workbooks.describeView(manager.getHostedIdentity(surface, MAIN_HOST))) ?? null,
      "complete-factcheck": ({ requestId, ok, error }) => factChecks.complete(requestId, ok, error),
      "complete-mcp-open": ({ requestId, surface, error }) => opens.complete(requestId, surface, error),
    },
  });
  return [
    app.messages.handle(XLSX_SURFACE_CHANNELS.control, (sender, request) => router.invoke(sender, request)),
    app.messages.on(PPTX_SURFACE_CHANNELS.theme, (sender, theme) => {
      if (router.isShell(sender)) workbooks.setTheme(isOneOf(theme, ["dark", "warm"]) ? theme : "light");
    }),
    manager.subscribeHost(MAIN_HOST, (event) => window.page.send(XLSX_SURFACE_CHANNELS.event, event)),
  ];
}
