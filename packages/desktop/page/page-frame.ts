/** The connection of a page to the browser: its frame, the target of the frame, and all requests from it. */
import type { Protocol } from "devtools-protocol";
import type { Emitter, Unsubscribe } from "../base/events.ts";
import { ignore, within } from "../base/waiting.ts";
import type { FrameOwner, Target } from "../browser/browser.ts";
import type { DownloadRequest } from "../browser/downloads.ts";
import type { PausedRequest } from "../browser/paused-request.ts";
import { isInsecureAddress, isWebAddress, type PageAddresses } from "../session/addresses.ts";
import { serveRequest } from "../session/serve-request.ts";
import type { ViewSession } from "../session/view-session.ts";
import { claimInnerFrames } from "./inner-frames.ts";
import { hearConsole } from "./page-console.ts";
import type { PageEvents, RendererGone } from "./page-events.ts";
import type { PageNavigation } from "./page-navigation.ts";
import { watchPulse } from "./page-pulse.ts";
import type { PageSeat } from "./page-seat.ts";
import type { PageWorld } from "./page-world.ts";
import { WindowOpening, type WindowOpenRequest } from "./window-opening.ts";

interface FrameSetting {
  readonly pageId: number;
  readonly seat: PageSeat;
  readonly session: ViewSession;
  readonly addresses: PageAddresses;
  readonly navigation: PageNavigation;
  readonly world: Pick<PageWorld<unknown>, "attach" | "endDocument">;
  readonly events: Emitter<PageEvents>;
  readonly unresponsiveAfterMs: number;
  allowsWindow(request: WindowOpenRequest): boolean;
  openPopup(target: Target): void;
}

const GONE_REASONS: Readonly<Record<string, RendererGone["reason"]>> = {
  crashed: "crashed",
  killed: "killed",
  oom: "oom",
  "oom killed": "oom",
  "failed to launch": "launch-failed",
};

/** While a page changes its process, it has no target for a moment, which is long if the computer is busy. */
const LOSS_LIMIT_MS = 3000;
const SETTLE_LIMIT_MS = 2000;

export class PageFrame implements FrameOwner {
  readonly #setting: FrameSetting;
  readonly #opening: WindowOpening;
  readonly #stopHearingCertificates: Unsubscribe;
  #mounted: Promise<string> | undefined;
  #releaseFrame: Unsubscribe = ignore;
  #releaseInnerFrames: Unsubscribe = ignore;
  #isReleased = false;
  id: string | undefined;
  target: Target | undefined;
  health: "well" | "hung" | "crashed" = "well";
  /** The folder from which page files can be loaded. */
  filesRoot: string | undefined;
  isPrinting = false;

  constructor(setting: FrameSetting) {
    this.#setting = setting;
    const { seat, addresses, navigation, allowsWindow, openPopup } = setting;
    const allows = (wish: WindowOpenRequest) => allowsWindow({ ...wish, url: addresses.forProgram(wish.url) });
    this.#opening = new WindowOpening(seat.browser, allows, openPopup);
    this.#stopHearingCertificates = seat.browser.certificates.on("refused", (url, code) =>
      navigation.certificateRefused(url, code),
    );
  }

  /**
   * Returns the frame for loading a page. One that has crashed or hangs is replaced, and with `afresh` any other, too.
   */
  mount(afresh = false): Promise<string> {
    if (afresh || this.health !== "well") this.#mounted = undefined;
    this.health = "well";
    this.#mounted ??= this.#mountAnew();
    return this.#mounted;
  }

  /**
   * The frame, once its process has handled all earlier commands. Otherwise, these would only affect the next document
   * after its scripts have run. If the frame of a view is slow to do this, it is replaced.
   */
  async settled(): Promise<string> {
    const answer = this.target?.channel.send("Runtime.evaluate", { expression: "0" });
    const limitMs = this.#setting.seat.depth === 1 ? SETTLE_LIMIT_MS : this.#setting.unresponsiveAfterMs;
    const isStuck = answer !== undefined && !(await within(limitMs, "Settling", answer).catch(ignore));
    return this.mount(isStuck);
  }

  release(): void {
    this.#isReleased = true;
    this.#stopHearingCertificates();
    this.#leaveFrame();
  }

  adoptFrame(target: Target): void {
    if (target.id !== this.id || target.channel === this.target?.channel) return;
    const { seat, session, navigation, world, events } = this.#setting;
    const { channel } = target;
    this.target = target;
    channel.on("closed", () => this.#lost(target));
    channel.post("Page.enable", {});
    channel.post("Runtime.enable");
    // Otherwise, the browser would parse a large script again for the first stack trace of an error.
    channel.post("Runtime.setMaxCallStackSizeToCapture", { size: 0 });
    world.attach(target);
    navigation.attach(target);
    hearConsole(channel, (message) => events.emit("console", message));
    this.#releaseInnerFrames();
    this.#releaseInnerFrames = claimInnerFrames(seat.browser, channel, {
      ownSite: this,
      otherSite: {
        route: (request) => void this.#serve(request, undefined),
        adoptPopup: (popup) => this.adoptPopup(popup),
        placeDownload: (download) => this.placeDownload(download),
      },
      otherSiteAttached: (inner) => this.#opening.hear(inner),
    });
    this.#watchPulse(target);
    this.#opening.hear(channel);
    session.storedData.follow(seat.top, target);
    channel.post("Runtime.runIfWaitingForDebugger");
  }

  adoptPopup(target: Target): void {
    this.#opening.appeared(target);
  }

  followLink(url: string): void {
    if (this.target) this.#opening.followLink(this.target.channel, url);
  }

  async route(request: PausedRequest): Promise<void> {
    const { navigation } = this.#setting;
    const isNavigation = request.details.frameId === this.id && request.details.resourceType === "Document";
    if (isNavigation && !this.#admits(request)) {
      request.fail("Aborted");
      if (request.isAnswered || request.details.redirectedRequestId) navigation.requestFailed("Aborted");
      return;
    }
    const failure = await this.#serve(request, navigation.mayReadFiles ? this.filesRoot : undefined);
    if (isNavigation && failure) navigation.requestFailed(failure);
  }

  async placeDownload(download: DownloadRequest): Promise<string | undefined> {
    const { session, addresses, pageId } = this.#setting;
    return session.rules.placeDownload?.({ ...download, url: addresses.forProgram(download.url) }, pageId);
  }

  crashed({ targetId, status, errorCode }: Protocol.Target.TargetCrashedEvent): void {
    if (targetId !== this.id || this.health === "crashed") return;
    const { world, navigation, events } = this.#setting;
    this.health = "crashed";
    world.endDocument();
    navigation.abort();
    events.emit("renderer-gone", { reason: GONE_REASONS[status] ?? "unknown", exitCode: errorCode });
  }

  async #mountAnew(): Promise<string> {
    const { seat } = this.#setting;
    const { frameId, target } = await seat.mount();
    if (this.#isReleased || frameId === this.id) return frameId;
    this.#leaveFrame();
    this.id = frameId;
    this.#releaseFrame = seat.browser.claimFrame(frameId, this);
    if (target) this.adoptFrame(target);
    return frameId;
  }

  #leaveFrame(): void {
    this.#releaseFrame();
    this.#releaseInnerFrames();
    this.#setting.world.endDocument();
    // Later messages of the old target are ignored.
    const { target } = this;
    this.target = undefined;
    target?.channel.close();
  }

  /**
   * Handles a target that has disappeared. If its process ends before the first document has arrived, the browser only
   * removes the target, even if the process could still report the document. This also happens if the document is
   * refused, but then the browser reports that afterwards.
   */
  #lost(target: Target): void {
    const isLeftEmpty = () =>
      target === this.target && !this.#isReleased && this.#setting.navigation.isBringingDocument;
    const judge = () => isLeftEmpty() && this.crashed({ targetId: target.id, status: "unknown", errorCode: 0 });
    if (isLeftEmpty()) setTimeout(judge, LOSS_LIMIT_MS).unref();
  }

  #watchPulse({ channel }: Target): void {
    const { seat, events, navigation, unresponsiveAfterMs } = this.#setting;
    watchPulse(channel, {
      limitMs: unresponsiveAfterMs,
      isExcused: () => this.isPrinting || seat.isInDialog() || navigation.isUnderWay,
      changed: (isResponsive) => {
        if (this.health === "crashed") return;
        this.health = isResponsive ? "well" : "hung";
        events.emit(isResponsive ? "responsive" : "unresponsive");
      },
    });
  }

  /**
   * Decides about a redirect. One to another scheme could open another program without a question, so the page stays
   * where it is and the program is notified.
   */
  #admits(request: PausedRequest): boolean {
    const { navigation } = this.#setting;
    if (!request.isAnswered) return navigation.admits(request);
    const { redirectUrl } = request;
    if (redirectUrl === undefined) return true;
    // The browser would block a frame's redirect to plain HTTP silently, so the program is asked now.
    if (this.#setting.seat.depth > 0 && isInsecureAddress(redirectUrl))
      return navigation.asksProgram(redirectUrl, true);
    if (isWebAddress(redirectUrl)) return true;
    navigation.asksProgram(redirectUrl, true);
    return false;
  }

  #serve(request: PausedRequest, filesRoot: string | undefined) {
    const { pageId, session, addresses } = this.#setting;
    const isMainFrame = request.details.frameId === this.id;
    return serveRequest(request, { pageId, rules: session.rules, addresses, isMainFrame, filesRoot });
  }
}
