/** Listens to a workbook's page, and to its window if it has one of its own. */
import type { DesktopPage, KeyInput, MouseInput } from "@quorvel/desktop";
import { ended } from "../../../../shared/index.ts";
import { CLOSE_KEY, isCloseKey, setZoomFactorOnDomReady } from "../../../base/index.ts";
import { changeDisplay, emitHosted } from "../../../editor-surface/index.ts";
import { invalidateAgentRuntime } from "../agents/fence.ts";
import { touch } from "../reclaim/activity.ts";
import { releaseReclaim } from "../reclaim/attempt.ts";
import { containCrash } from "../recovery/crash.ts";
import type { WorkbookHost } from "../state/host.ts";
import { send, type XlsxHostedWorkbook } from "../state/hosted.ts";
import { logHost } from "../state/log.ts";
import { sendAgentHandshake } from "./handshake.ts";
import { onPageGone } from "./release.ts";

export function listenToPage(host: WorkbookHost, hosted: XlsxHostedWorkbook): void {
  const { page, window, view } = hosted;
  setZoomFactorOnDomReady(hosted, host.options.fontScale.getFontScale());
  if (view) page.interceptKeys([CLOSE_KEY]);
  hosted.subscriptions.push(
    page.on("input", (input) => {
      touch(host, hosted);
      if (isCloseKey(input)) emitHosted(hosted, { kind: "close-pressed" });
      if (isClipboardKey(input) && page.isFocused) host.clipboard.record(page.id);
    }),
    page.on("load-started", () => onNavigation(host, hosted)),
    page.on("load-finished", () => onLoaded(hosted)),
    page.on("title-changed", (title) => {
      // Before the page has opened a file, also after a reload, it has a title of its own.
      const isOfPage = hosted.rendererState === "loading" && hosted.pendingFileSessionId === undefined;
      if (title !== "" && !isOfPage && title !== hosted.display.title)
        changeDisplay(hosted, { title, path: host.sheets.getSheetsWorkbookPath(page) });
    }),
    page.on("renderer-gone", ({ reason }) => {
      forgetInputs(host, page);
      containCrash(host, hosted, reason);
    }),
    page.on("console", ({ level, message }) => {
      if (level === "warning" || level === "error") logHost(`page ${level}: ${message}`, "WARN");
    }),
    page.on("destroyed", () => onPageGone(host, hosted)),
    () => forgetInputs(host, page),
  );
  if (view) return;
  hosted.subscriptions.push(
    window.on("blur", () => void send(hosted, "chromePressed")),
    window.on("focus", () => onReturn(host, hosted)),
  );
}

/** Notes that the person has returned to the window, so the workbook isn't reclaimed now. */
function onReturn(host: WorkbookHost, hosted: XlsxHostedWorkbook): void {
  touch(host, hosted);
  if (hosted.reclaiming?.revoked) void ended(releaseReclaim(host, hosted.identity));
}

function isClipboardKey(input: KeyInput | MouseInput): boolean {
  return input.type === "keyDown" && (input.control || input.meta) && !input.alt && /^[cxv]$/i.test(input.key);
}

function forgetInputs({ clipboard, factCheckInputs }: WorkbookHost, { id }: DesktopPage): void {
  clipboard.revoke(id);
  factCheckInputs.delete(id);
}

function onNavigation(host: WorkbookHost, hosted: XlsxHostedWorkbook): void {
  forgetInputs(host, hosted.page);
  if (hosted.rendererState !== "ready") return;
  invalidateAgentRuntime(host, hosted, "Xlsx renderer navigation invalidated old save owner");
  hosted.rendererState = "loading";
}

function onLoaded(hosted: XlsxHostedWorkbook): void {
  if (hosted.rendererState !== "loading") return;
  if (hosted.pendingRecovery) send(hosted, "workbookResynced", hosted.pendingRecovery.workbook);
  sendAgentHandshake(hosted);
}
