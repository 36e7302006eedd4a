/**
 * Loads the conversation page, repeats failed loads, and reloads a crashed or blank page. Each of these is only done a
 * few times. After that, the observer decides.
 */
import type { DesktopPage, DesktopWindow, LoadError, RendererGone } from "@quorvel/desktop";
import { type Deferred, deferred, errorCode, errorMessage } from "../../shared/index.ts";
import { appendLog, withoutQueries } from "../base/index.ts";
import { isAllowedNavigationUrl, type MakerDomains } from "./allow-list.ts";
import { logWindow } from "./log.ts";

export interface WindowRecoveryObserver {
  onLoadFailure(errorCode: number, errorDescription: string): void;
  onRecoveryBudgetExhausted(source: "initial-load" | "renderer-crash"): void;
  onLoadFinished(): void;
  onRendererGone(reason: string, exitCode?: number): void;
}

export type LoadingWindow = Pick<DesktopWindow, "isDestroyed" | "state" | "setState"> & {
  readonly page: Pick<DesktopPage, "url" | "isLoading" | "isCrashed" | "on" | "load" | "reload">;
};

const MAX_INITIAL_LOAD_RETRIES = 3;
const INITIAL_LOAD_RETRY_BASE_MS = 1500;
const MAX_RENDERER_GONE_RETRIES = 2;
const LOGGED_URL_LENGTH = 60;
const ABORTED = "ERR_ABORTED";

export class FrontendLoader {
  observer: WindowRecoveryObserver | undefined;
  readonly #domains: MakerDomains;
  #window: LoadingWindow | undefined;
  /** The address that is being loaded. While it is set, failed loads are repeated. */
  #pendingFrontendUrl: string | undefined;
  #lastKnownFrontendUrl: string | undefined;
  #initialLoadRetries = 0;
  #rendererGoneRetries = 0;
  /**
   * Whether a reload after a crash is running. The number of reloads is only reset when the page reports that it works,
   * since a page may load but stay blank.
   */
  #recoveryReloadInFlight = false;
  /** Resolves when the conversation page is shown. */
  #shown: Deferred<void> | undefined;

  constructor(domains: MakerDomains) {
    this.#domains = domains;
  }

  attach(window: LoadingWindow): void {
    this.#window = window;
    window.page.on("load-failed", (error) => this.#onLoadFailed(error));
    window.page.on("load-finished", () => this.#onLoadFinished());
    window.page.on("renderer-gone", (gone) => this.#onRendererGone(gone));
  }

  /**
   * Loads the page. Resolves when it is shown. A failed load is repeated, and the person can then do the same from the
   * recovery page. It doesn't matter which of these succeeds.
   */
  async loadFrontend(frontendUrl: string): Promise<void> {
    const page = this.#window?.page;
    if (!page) throw new Error("mainWindow not created; call createMainWindow() first");
    const url = withRouteOf(page.url, this.#lastKnownFrontendUrl, frontendUrl);
    this.#pendingFrontendUrl = url;
    this.#lastKnownFrontendUrl = frontendUrl;
    this.#initialLoadRetries = 0;
    appendLog(`[window] loading frontend URL: ${withoutQueries(url)}`);
    this.#shown ??= deferred();
    const shown = this.#shown.promise;
    try {
      await page.load(url);
    } catch (error) {
      if (!this.#page) throw error;
      if (errorCode(error) !== ABORTED) return shown;
      if (!isExpectedNavigationAbort(error, page.url, this.#domains)) throw error;
      logWindow(`initial navigation replaced by ${withoutQueries(page.url)}; continuing startup`);
    }
    this.#onShown();
  }

  /** Reloads the page. False if that was done too often, or if there is nothing to reload. */
  reloadMainWindowForRecovery(reason: string): boolean {
    const pending = this.#pendingFrontendUrl;
    const url = pending ?? this.#page?.url;
    if (this.#rendererGoneRetries >= MAX_RENDERER_GONE_RETRIES || !this.#page || !url) return false;
    const count = ++this.#rendererGoneRetries;
    const delay = count * INITIAL_LOAD_RETRY_BASE_MS;
    this.#recoveryReloadInFlight = true;
    logWindow(`recovery reload ${count}/${MAX_RENDERER_GONE_RETRIES} (${reason}) of ${cut(url)} in ${delay}ms`, "WARN");
    setTimeout(() => void this.#reload(pending), delay);
    return true;
  }

  acknowledgeRendererRecovery(): void {
    this.#recoveryReloadInFlight = false;
    this.#rendererGoneRetries = 0;
    logWindow("renderer recovery acknowledged; reload budget reset");
  }

  manualReloadFromRecoveryPage(reason: string): boolean {
    const url = this.getRecoveryFrontendUrl();
    if (!url || !this.#page) return false;
    this.#pendingFrontendUrl = url;
    logWindow(`manual reload from recovery page (${reason}): ${cut(url)}`, "WARN");
    warnOnFailure(this.#page.load(url), "manual reload");
    return true;
  }

  getRecoveryFrontendUrl(): string | null {
    const shown = this.#page?.url;
    return (
      this.#pendingFrontendUrl ?? this.#lastKnownFrontendUrl ?? (shown && !shown.startsWith("file://") ? shown : null)
    );
  }

  get #page(): LoadingWindow["page"] | undefined {
    return this.#window?.isDestroyed ? undefined : this.#window?.page;
  }

  async #reload(pending: string | undefined): Promise<void> {
    try {
      // The present address isn't loaded explicitly: if the page has navigated to another site, that would give the
      // site access to the bridge.
      await (pending ? this.#page?.load(pending) : this.#page?.reload());
    } catch (error) {
      logWindow(`recovery reload failed: ${errorMessage(error)}`, "WARN");
      // If the page's process ends before the document has loaded, the load is aborted, and there is no other event.
      const isLeftEmpty = errorCode(error) === ABORTED && this.#page?.isLoading === false && !this.#page.isCrashed;
      if (isLeftEmpty) this.#onRendererGone({ reason: "unknown", exitCode: 0 });
    }
  }

  #onLoadFailed({ code, errorNumber, url }: LoadError): void {
    if (code === ABORTED) return;
    logWindow(`load of ${withoutQueries(url)} failed: code=${errorNumber} ${code}`, "ERROR");
    const pending = this.#pendingFrontendUrl;
    if (!pending) return;
    if (this.#initialLoadRetries >= MAX_INITIAL_LOAD_RETRIES) {
      logWindow("initial load retry budget exhausted", "WARN");
      this.observer?.onRecoveryBudgetExhausted("initial-load");
      return;
    }
    this.observer?.onLoadFailure(errorNumber, code);
    const count = ++this.#initialLoadRetries;
    const delay = count * INITIAL_LOAD_RETRY_BASE_MS;
    const retry = `retry ${count}/${MAX_INITIAL_LOAD_RETRIES} of ${withoutQueries(pending)} in ${delay}ms`;
    logWindow(`initial load failed (code=${errorNumber}); ${retry}`, "WARN");
    setTimeout(() => {
      // The services may have a new address by now, whose load must not be interrupted.
      if (this.#pendingFrontendUrl === pending) warnOnFailure(this.#page?.load(pending), "initial-load retry");
    }, delay);
  }

  #onShown(): void {
    this.#shown?.resolve();
    this.#shown = undefined;
  }

  #onLoadFinished(): void {
    // The recovery page is a local file, which doesn't count here.
    if (/^https?:/.test(this.#page?.url ?? "")) this.#onShown();
    if (this.#pendingFrontendUrl) logWindow("initial frontend load finished");
    this.#pendingFrontendUrl = undefined;
    this.#initialLoadRetries = 0;
    if (!this.#recoveryReloadInFlight) this.#rendererGoneRetries = 0;
    this.observer?.onLoadFinished();
  }

  #onRendererGone({ reason, exitCode }: RendererGone): void {
    logWindow(`renderer process gone: reason=${reason} exitCode=${exitCode}`, "WARN");
    this.observer?.onRendererGone(reason, exitCode);
    if (this.#window?.state === "fullscreen") {
      logWindow("leaving the full screen that the crashed page left behind", "WARN");
      void this.#window.setState("normal");
    }
    if (this.#rendererGoneRetries < MAX_RENDERER_GONE_RETRIES) {
      this.reloadMainWindowForRecovery("renderer-crash");
      return;
    }
    logWindow("renderer retry budget exhausted; staying on the crash page", "WARN");
    this.observer?.onRecoveryBudgetExhausted("renderer-crash");
  }
}

/** Keeps the page's route after a restart of the services, whose port may have changed. */
function withRouteOf(shownUrl: string, earlierFrontendUrl: string | undefined, frontendUrl: string): string {
  if (!earlierFrontendUrl || !URL.canParse(shownUrl)) return frontendUrl;
  const { origin, pathname } = new URL(shownUrl);
  // The address of a login callback isn't kept, since its code can only be used once.
  if (origin !== new URL(earlierFrontendUrl).origin || pathname.endsWith("/callback")) return frontendUrl;
  return new URL(frontendUrl).origin + pathname;
}

/** Whether a load was only aborted because the page has navigated to another permitted address. */
function isExpectedNavigationAbort(error: unknown, currentUrl: string, domains: MakerDomains): boolean {
  return errorCode(error) === ABORTED && /^https?:/.test(currentUrl) && isAllowedNavigationUrl(currentUrl, domains);
}

function warnOnFailure(load: Promise<void> | undefined, what: string): void {
  load?.catch((error) => logWindow(`${what} failed: ${errorMessage(error)}`, "WARN"));
}

function cut(url: string): string {
  return withoutQueries(url).slice(0, LOGGED_URL_LENGTH);
}
