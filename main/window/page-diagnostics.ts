/** Logs errors inside the main window's pages. */
import type { DesktopPage } from "@quorvel/desktop";
import type { PageDiagnostic } from "../../shared/desktop/index.ts";
import { errorMessage, isOneOf } from "../../shared/index.ts";
import { appendLog, withoutQueries } from "../base/index.ts";
import { watchPage } from "./page-diagnostics.page.ts";

const WEB_DIAGNOSTICS_SCRIPT = `(${watchPage})()`;

const ERROR_KINDS = ["console-error", "error", "unhandledrejection", "network-error"];
const WARNING_KINDS = ["resource-error", "blank-root"];
const MAX_STACK_LENGTH = 400;
const CUT_STACK = 380;

export function injectWebDiagnostics(page: DesktopPage): void {
  page.evaluate(WEB_DIAGNOSTICS_SCRIPT).catch((error) => {
    appendLog(`[window] web-diagnostics inject failed: ${errorMessage(error)}`, "WARN", "window");
  });
}

export function logDiagnostic(record: PageDiagnostic): void {
  const level = isOneOf(record.kind, ERROR_KINDS) ? "ERROR" : isOneOf(record.kind, WARNING_KINDS) ? "WARN" : "INFO";
  appendLog(formatDiagnostic(record), level, "web-console");
}

export function formatDiagnostic(record: PageDiagnostic): string {
  const { kind, message, url, source, line = 0, column = 0, statusCode = 0, tag, label, readyState } = record;
  const place = url ?? (source && `${source}:${line}:${column}`);
  const stack = withoutQueries(record.stack ?? "");
  const parts = [
    message && withoutQueries(message),
    place && `@ ${withoutQueries(place)}`,
    statusCode > 0 && `status=${statusCode}`,
    tag && `<${tag}>`,
    label && `[${label}]`,
    readyState && `ready=${readyState}`,
    stack && `\n${stack.length > MAX_STACK_LENGTH ? `${stack.slice(0, CUT_STACK)}…` : stack}`,
  ];
  return `[${kind ?? "diagnostic"}] ${parts.filter(Boolean).join(" ")}`;
}
