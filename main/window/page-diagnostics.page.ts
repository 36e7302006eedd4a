/**
 * Reports errors in a page. The function is converted to text and runs among the page's own scripts, so it can't use
 * anything outside itself.
 */
import type { DesktopGlobals, PageDiagnostic } from "../../shared/desktop/index.ts";

export function watchPage(): void {
  const MAX_SENT = 500;
  const REPEAT_WINDOW_MS = 60_000;
  const RECENT_ENTRIES = 200;
  const TEXT_LENGTH = 2000;
  const marker = Symbol.for("desktop.web.diagnostics");
  if (marker in window) return;
  Object.defineProperty(window, marker, { value: true });

  let sent = 0;
  let recent: { key: string; time: number }[] = [];

  function text(value: unknown): string {
    try {
      return String(value ?? "").slice(0, TEXT_LENGTH);
    } catch {
      return "";
    }
  }

  const field = (value: unknown, name: string): unknown => Reflect.get(Object(value), name);

  /** Reports an error. `describe` is a function, so that an exception in it can't affect the page either. */
  function report(describe: () => PageDiagnostic | undefined): void {
    try {
      const record = sent < MAX_SENT && describe();
      if (!record) return;
      const { kind, message = "" } = record;
      const key = `${kind}:${message.length > 80 ? `${message.slice(0, 40)}…${message.slice(-40)}` : message}`;
      const time = Date.now();
      if (recent.some((entry) => entry.key === key && time - entry.time <= REPEAT_WINDOW_MS)) return;
      recent = [...recent, { key, time }].slice(-RECENT_ENTRIES);
      sent++;
      const payload = { ...record, type: "desktop.web.diagnostic", href: text(location.href) };
      (globalThis as DesktopGlobals).quorvelDesktop?.invoke({ channel: "diagnostics.log", payload }).catch(() => {});
    } catch {
      // An exception here must not affect the page.
    }
  }

  const logError = console.error;
  console.error = (...args: unknown[]) => {
    report(() => ({ kind: "console-error", message: text(args.map(text).join(" ")) }));
    return logError.apply(console, args);
  };

  const describeError = ({ target, message, filename, lineno, colno, error }: ErrorEvent): PageDiagnostic => {
    const url = target instanceof Element ? text(field(target, "src") || field(target, "href")) : "";
    if (url) return { kind: "resource-error", tag: text(field(target, "tagName")), url };
    const place = { source: text(filename), line: lineno || 0, column: colno || 0 };
    return { kind: "error", message: text(message), ...place, stack: text(field(error, "stack")) };
  };
  addEventListener("error", (event) => report(() => describeError(event)), true);

  addEventListener("unhandledrejection", ({ reason }) =>
    report(() => ({
      kind: "unhandledrejection",
      message: text(field(reason, "message") || reason),
      stack: text(field(reason, "stack")),
    })),
  );

  const describeRoot = (label: string): PageDiagnostic | undefined => {
    const root = document.getElementById("root");
    const isBlank = root?.childElementCount === 0 && !root.textContent.trim();
    return isBlank ? { kind: "blank-root", label, readyState: document.readyState } : undefined;
  };
  for (const seconds of [8, 20]) setTimeout(() => report(() => describeRoot(`${seconds}s`)), seconds * 1000);

  const fetchItself = window.fetch;
  window.fetch = async (request, options) => {
    const reportFailure = (statusCode: number, what: () => string) =>
      report(() => {
        const url = text(typeof request === "string" ? request : (field(request, "url") ?? field(request, "href")));
        return { kind: "network-error", message: text(`${what()} ${url}`), url, statusCode };
      });
    try {
      const response = await fetchItself(request, options);
      if (response.status >= 400)
        reportFailure(response.status, () => `HTTP ${response.status} ${response.statusText}`);
      return response;
    } catch (error) {
      reportFailure(0, () => `Fetch failed: ${text(field(error, "message"))}`);
      throw error;
    }
  };
}
