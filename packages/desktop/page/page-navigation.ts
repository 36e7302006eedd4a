/** Tracks a page's navigation: loads by the program, navigations by the page, and their events. */
import type { Protocol } from "devtools-protocol";
import { type Emitter, isUnrefused } from "../base/events.ts";
import { type Deferred, deferred } from "../base/waiting.ts";
import type { Target } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import type { PausedRequest } from "../browser/paused-request.ts";
import { type PageAddresses, schemeOf } from "../session/addresses.ts";
import type { RequestFailure } from "../session/serve-request.ts";
import { codeOfFailure, LoadError } from "./load-error.ts";
import type { PageEvents } from "./page-events.ts";
import { PageHistory } from "./page-history.ts";

/** A navigation of the main frame to another document. */
interface Load {
  readonly url: string;
  readonly byProgram: boolean;
  /** The number of steps in the history, if the navigation uses that. */
  readonly historyOffset: number | undefined;
  readonly outcome: Deferred<void>;
  stage: "asked" | "requested" | "committed";
  /** The last address that the browser has requested for the navigation, in its own form. */
  requestUrl?: string;
}

export class PageNavigation {
  readonly history = new PageHistory();
  readonly #events: Emitter<PageEvents>;
  readonly #addresses: PageAddresses;
  #load: Load | undefined;
  #loaderId: string | undefined;
  #reloadAsked = false;
  /** The address of the present document in the program's form. Empty before the first one. */
  url = "";

  constructor(events: Emitter<PageEvents>, addresses: PageAddresses) {
    this.#events = events;
    this.#addresses = addresses;
  }

  get isLoading(): boolean {
    return this.#load !== undefined;
  }

  /**
   * Tells whether a document was requested and hasn't arrived. Meanwhile the browser delays every command for the
   * frame.
   */
  get isUnderWay(): boolean {
    return this.#load?.stage === "requested";
  }

  /** Tells whether a document was requested and hasn't finished loading. */
  get isBringingDocument(): boolean {
    return this.#load !== undefined && this.#load.stage !== "asked";
  }

  /** Whether the program itself has ordered the navigation away from the present document. */
  get isLeavingByOrder(): boolean {
    return this.#load?.byProgram === true && this.#load.stage !== "committed";
  }

  /** Whether the page can load page files. Only page files and the program can do that, but web pages can't. */
  get mayReadFiles(): boolean {
    return schemeOf(this.url) === "file" || (this.#load?.byProgram === true && schemeOf(this.#load.url) === "file");
  }

  attach({ id, channel }: Target): void {
    channel.on("Page.frameNavigated", ({ frame }) => frame.id === id && this.#committed(frame));
    channel.on("Page.navigatedWithinDocument", (moved) => moved.frameId === id && this.#movedInPage(moved));
    channel.on("Page.frameRequestedNavigation", ({ frameId, reason }) => {
      if (frameId === id) this.#reloadAsked = reason === "reload";
    });
    channel.on("Page.lifecycleEvent", ({ name, loaderId }) => {
      if (loaderId !== this.#loaderId) return;
      if (name === "DOMContentLoaded") this.#events.emit("dom-ready");
      if (name === "load" && this.#load?.stage === "committed") this.#end(this.#load);
    });
    channel.on("Page.frameStoppedLoading", ({ frameId }) => {
      // Downloads and answers without content end a navigation without a new document.
      const load = this.#load;
      if (frameId === id && load && !load.byProgram && load.stage !== "asked") this.abort();
    });
    channel.post("Page.setLifecycleEventsEnabled", { enabled: true });
  }

  /**
   * Loads `url` into the frame that `prepare` returns. Resolves when the document has loaded, and rejects if it can't.
   */
  load(url: string, historyOffset: number | undefined, prepare: () => Promise<NavigationOrder>): Promise<void> {
    const load = this.#begin(url, true, historyOffset);
    this.#navigate(load, prepare).catch((error) => {
      this.#end(
        load,
        error instanceof LoadError ? error : Object.assign(new LoadError("ERR_FAILED", url), { cause: error }),
      );
    });
    return load.outcome.promise;
  }

  /** Whether to allow a request for the main frame's document. */
  admits({ url: browserUrl, details }: PausedRequest): boolean {
    const url = this.#addresses.forProgram(browserUrl);
    const isRedirect = details.redirectedRequestId !== undefined;
    const isOrdered =
      !isRedirect && this.#load?.stage === "asked" && withoutFragment(url) === withoutFragment(this.#load.url);
    if (!isOrdered) {
      if (schemeOf(url) === "file" && (isRedirect || schemeOf(this.url) !== "file")) return false;
      if (!this.asksProgram(url, isRedirect)) return false;
      if (!isRedirect) this.#begin(url, false, undefined);
    }
    const load = this.#load;
    // A listener may have ordered another load meanwhile, which hasn't been requested yet.
    if (load && (isOrdered || !load.byProgram || load.stage === "requested")) {
      load.stage = "requested";
      load.requestUrl = details.request.url;
    }
    return true;
  }

  asksProgram(url: string, isRedirect: boolean): boolean {
    const isReload = this.#reloadAsked && !isRedirect;
    this.#reloadAsked = false;
    return isUnrefused((event) => this.#events.emit("will-navigate", { ...event, url, isRedirect, isReload }));
  }

  certificateRefused(url: string, code: string): void {
    if (this.isUnderWay && this.#load?.requestUrl === withoutFragment(url)) this.abort(code);
  }

  /** Handles a failed request. The browser reports a more precise reason for loads of the program itself. */
  requestFailed(failure: RequestFailure): void {
    const load = this.#load;
    if (load && !load.byProgram) this.#end(load, new LoadError(codeOfFailure(failure), load.url));
  }

  abort(code = "ERR_ABORTED"): void {
    if (this.#load) this.#end(this.#load, new LoadError(code, this.#load.url));
  }

  async #navigate(load: Load, prepare: () => Promise<NavigationOrder>): Promise<void> {
    const { top, frameId, url } = await prepare();
    if (this.#load !== load) return;
    const { errorText, loaderId } = await top.send("Page.navigate", { url, frameId });
    if (errorText) throw new LoadError(errorText.replace(/^net::/, ""), load.url);
    const stayedInDocument = loaderId === undefined;
    if (stayedInDocument) this.#end(load);
  }

  #begin(url: string, byProgram: boolean, historyOffset: number | undefined): Load {
    this.abort();
    const load: Load = { url, byProgram, historyOffset, outcome: deferred(), stage: "asked" };
    this.#load = load;
    this.#events.emit("load-started", url);
    return load;
  }

  #end(load: Load, error?: LoadError): void {
    if (this.#load !== load) return;
    this.#load = undefined;
    if (error) {
      load.outcome.reject(error);
      this.#events.emit("load-failed", error);
    } else {
      load.outcome.resolve();
      this.#events.emit("load-finished");
    }
    this.#events.emit("load-stopped");
  }

  #committed({ url, urlFragment = "", unreachableUrl, loaderId }: Protocol.Page.Frame): void {
    const load = this.#load?.stage === "requested" ? this.#load : undefined;
    this.#loaderId = unreachableUrl ? undefined : loaderId;
    this.#arrive(unreachableUrl ?? url + urlFragment, load?.historyOffset);
    if (unreachableUrl) {
      if (load) this.requestFailed("Failed");
      return;
    }
    if (load) load.stage = "committed";
    this.#events.emit("navigated", this.url);
  }

  #movedInPage({ url }: Protocol.Page.NavigatedWithinDocumentEvent): void {
    this.#arrive(url, this.#load?.stage === "asked" ? this.#load.historyOffset : undefined);
    this.#events.emit("navigated-in-page", this.url);
  }

  #arrive(browserUrl: string, historyOffset: number | undefined): void {
    this.url = this.#addresses.forProgram(browserUrl);
    if (historyOffset === undefined) this.history.visit(this.url);
    else this.history.move(historyOffset, this.url);
  }
}

interface NavigationOrder {
  readonly top: Channel;
  readonly frameId: string;
  /** The address in the browser's form. */
  readonly url: string;
}

export function withoutFragment(url: string): string {
  return url.replace(/#.*/s, "");
}
