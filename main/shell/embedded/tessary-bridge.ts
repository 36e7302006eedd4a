/** Handles the three requests of the cloud-document service's page. */
import type { DesktopPage, Sender } from "@quorvel/desktop";
import { TESSARY_CHANNEL, type TessaryAnswer } from "../../../shared/desktop/index.ts";
import { appendLog, type LogLevel, withoutQueries } from "../../base/index.ts";
import type { ShellHost } from "../host.ts";
import type { TessaryView } from "./tessary-view.ts";

const PREVIEW_LENGTH = 300;

export function registerTessaryAppBridge({ app, mainWindow }: ShellHost, view: TessaryView): void {
  function answer({ page, url }: Sender<DesktopPage>, action: unknown, payload: unknown): TessaryAnswer {
    if (page !== view.page || !view.isTessaryUrl(url)) {
      log(`invoke denied: sender is not the tessary view (action=${preview(action)})`, "WARN");
      return { ok: false, code: "FORBIDDEN", message: "sender is not the tessary view" };
    }
    if (typeof action !== "string" || !action) {
      return { ok: false, code: "INVALID_ACTION", message: "action must be a non-empty string" };
    }
    log(`invoke ${action} ${preview(payload)}`);
    switch (action) {
      case "ping":
        return { ok: true, data: { pong: true, echo: payload } };
      // The session has expired. The conversation page requests a new ticket and opens the same document again.
      case "reload":
        mainWindow.send({ type: "tessary-reload-requested", currentUrl: url });
        log(`reload requested by page (currentUrl=${url})`);
        return { ok: true, data: { dispatched: true } };
      case "getConfig":
        log("the configuration contract is still open; an empty record was returned", "WARN");
        return { ok: true, data: {} };
      default:
        log(`unregistered action "${action}"`, "WARN");
        return { ok: false, code: "unknown-action" };
    }
  }

  app.messages.handle(TESSARY_CHANNEL, answer);
}

function preview(value: unknown): string {
  try {
    return (JSON.stringify(value) ?? String(value)).slice(0, PREVIEW_LENGTH);
  } catch {
    return String(value);
  }
}

function log(text: string, level: LogLevel = "INFO"): void {
  appendLog(`[tessary-bridge] ${withoutQueries(text)}`, level, "tessary");
}
