/** A running browser. Requests, downloads and new targets are passed on to the owner of their frame. */
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Protocol } from "devtools-protocol";
import { DesktopError, destroyedError, messageOf } from "../base/errors.ts";
import { Emitter, type Unsubscribe } from "../base/events.ts";
import type { Rectangle } from "../base/rectangles.ts";
import { type Deferred, deferred, ignore, within } from "../base/waiting.ts";
import { BrowserProcess } from "./browser-process.ts";
import { CertificateGate } from "./certificates.ts";
import type { Channel } from "./connection.ts";
import { type DownloadRequest, routeDownloads } from "./downloads.ts";
import { PausedRequest } from "./paused-request.ts";
import { type EngineSettings, prepareProfile } from "./switches.ts";

export interface Target {
  readonly id: string;
  readonly channel: Channel;
}

/** A page of the program, or a window's shell. */
export interface FrameOwner {
  route(request: PausedRequest): void;
  /** Takes over a paused target. It is one of the owner's frames, or a window that one of these has opened. */
  adoptFrame?(target: Target): void;
  adoptPopup?(target: Target): void;
  /** Returns where to save a download. Without this function, all are refused. */
  placeDownload?(download: DownloadRequest): Promise<string | undefined>;
  crashed?(crash: Protocol.Target.TargetCrashedEvent): void;
}

/** The settings with which a target's new frames and workers are paused until they were set up. */
export const ATTACH_PAUSED = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true } as const;

const START_LIMIT_MS = 60_000;
const FORBIDDEN_LOOK_INTERVAL_MS = 1000;
const WEB_CLIENT_DELAY_MS = 100;
/**
 * How long to wait for the owner of a request. A frame's first request can arrive before the message about the frame
 * itself.
 */
const OWNER_LIMIT_MS = 3000;
/** The storage key of a site that doesn't exist. */
const NOBODY = "https://nobody.invalid/";
/** The browser's own pages, such as its print dialog. A web page cannot ask for these. */
const BUILT_IN_ADDRESS = /^(chrome|chrome-untrusted|chrome-extension|devtools|edge):/;

/** Empties a folder. On Windows, a virus scanner may still lock files of an earlier run. */
async function emptyFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true, maxRetries: 10 });
  await mkdir(folder, { mode: 0o700 });
}

export class Browser {
  readonly process: BrowserProcess;
  readonly channel: Channel;
  readonly headless: boolean;
  readonly firstBounds: Rectangle | undefined;
  /** Whether one of its windows has become usable. */
  hasShownWindow = false;
  /** The folder for temporary data: large messages and unfinished downloads. */
  readonly scratchFolder: string;
  readonly certificates = new CertificateGate();
  readonly #owners = new Map<string, FrameOwner>();
  readonly #claims = new Emitter<Record<string, [FrameOwner]>>();
  readonly #topTargets = new Map<string, Target>();
  /** The targets that weren't requested by the program or one of its pages. */
  readonly #strays = new Set<string>();
  readonly #awaitedWindows = new Map<string, Deferred<{ target: Target; request: PausedRequest }>>();

  /** Starts the browser. `patienceMs` is the time limit for the start and for the first window. */
  static async start(profileFolder: string, settings: EngineSettings, patienceMs = START_LIMIT_MS): Promise<Browser> {
    const scratchFolder = join(profileFolder, "In Transit");
    // The browser takes longest at the start, so its process is started first.
    prepareProfile(profileFolder);
    const browser = new Browser(new BrowserProcess(profileFolder, settings), scratchFolder, settings, patienceMs);
    // All requests need these classes, and Node loads its whole web client with the first of them. This is done while
    // the browser starts, but after the program's other work.
    setTimeout(() => new Headers(), WEB_CLIENT_DELAY_MS);
    try {
      const underControl = within(patienceMs, "Starting the browser", browser.#takeControl(settings));
      await Promise.all([underControl, emptyFolder(scratchFolder)]);
      return browser;
    } catch (cause) {
      await browser.process.close();
      const { failure, log } = browser.process;
      throw new DesktopError(failure, `The browser did not start\n${log}`, { cause });
    }
  }

  private constructor(
    browserProcess: BrowserProcess,
    scratchFolder: string,
    settings: EngineSettings,
    private readonly firstPatienceMs: number,
  ) {
    this.process = browserProcess;
    this.channel = browserProcess.channel;
    this.scratchFolder = scratchFolder;
    this.headless = settings.headless === true;
    this.firstBounds = settings.firstBounds;
  }

  claimFrame(frameId: string, owner: FrameOwner): Unsubscribe {
    this.#owners.set(frameId, owner);
    this.#claims.emit(frameId, owner);
    return () => {
      if (this.#owners.get(frameId) === owner) this.#owners.delete(frameId);
    };
  }

  ownerOf(frameId: string): FrameOwner | undefined {
    return this.#owners.get(frameId);
  }

  /** Opens a window without browser controls. The request for `url` is still paused when this resolves. */
  async openWindow(url: string): Promise<{ target: Target; request: PausedRequest }> {
    if (this.channel.isClosed) throw destroyedError();
    const opened = deferred<{ target: Target; request: PausedRequest }>();
    this.#awaitedWindows.set(url, opened);
    if (this.headless) this.channel.send("Target.createTarget", { url, newWindow: true }).catch(opened.reject);
    else void this.process.askForWindow(url);
    const watch = setInterval(() => {
      void this.#rejectIfBlocked(url, opened);
      if (!this.hasShownWindow) void this.#rejectIfForbidden(opened);
    }, FORBIDDEN_LOOK_INTERVAL_MS);
    try {
      const patienceMs = this.hasShownWindow ? START_LIMIT_MS : this.firstPatienceMs;
      return await within(patienceMs, "Opening a window", opened.promise);
    } catch (cause) {
      const isLate = !this.hasShownWindow && cause instanceof DesktopError && cause.code === "DESKTOP_TIMEOUT";
      throw isLate ? new DesktopError("DESKTOP_BROWSER_FAILED", "The browser has shown no window", { cause }) : cause;
    } finally {
      clearInterval(watch);
      this.#awaitedWindows.delete(url);
    }
  }

  /**
   * Rejects if the browser can be controlled but its pages can't. It shows the window in this case, and only reports
   * the problem if it is asked.
   */
  async #rejectIfForbidden(opened: Deferred<unknown>): Promise<void> {
    const { targetInfos } = await this.channel.send("Target.getTargets").catch(() => ({ targetInfos: [] }));
    const unseen = targetInfos.find(({ type, attached }) => type === "page" && !attached);
    if (!unseen) return;
    const { targetId } = unseen;
    await this.channel.send("Target.attachToTarget", { targetId, flatten: true }).catch((cause) => {
      if (!/not allowed/i.test(messageOf(cause))) return;
      this.channel.post("Target.closeTarget", { targetId });
      opened.reject(new DesktopError("DESKTOP_BROWSER_FORBIDDEN", "The browser's pages may not be driven", { cause }));
    });
  }

  /** Rejects if the browser has refused the address itself, and shows its own page about that. */
  async #rejectIfBlocked(url: string, opened: Deferred<unknown>): Promise<void> {
    const strays = [...this.#strays].flatMap((id) => this.#topTargets.get(id) ?? []);
    for (const target of strays) {
      const tree = await target.channel.send("Page.getFrameTree").catch(ignore);
      if (tree?.frameTree.frame.unreachableUrl !== url) continue;
      this.closeTarget(target);
      opened.reject(new DesktopError("DESKTOP_ADDRESS_BLOCKED", `The browser may not show ${url}`));
    }
  }

  async openBlankTarget(options: Omit<Protocol.Target.CreateTargetRequest, "url">): Promise<Target> {
    const { targetId } = await this.channel.send("Target.createTarget", { url: "about:blank", ...options });
    this.#strays.delete(targetId);
    const known = this.#topTargets.get(targetId);
    if (known) return known;
    const { sessionId } = await this.channel.send("Target.attachToTarget", { targetId, flatten: true });
    return this.#topTargets.get(targetId) ?? { id: targetId, channel: this.channel.child(sessionId) };
  }

  /**
   * Closes a target without asking its page. A paused target has to be resumed first, since the page that opened it
   * would hang otherwise.
   */
  closeTarget({ id, channel }: Target): void {
    channel.post("Runtime.runIfWaitingForDebugger");
    this.channel.post("Target.closeTarget", { targetId: id });
  }

  /**
   * Closes all pages, and waits until what they have stored is on the disk. The browser itself ends without waiting for
   * the process that writes it, so that the latest data would be missing on a busy computer.
   */
  async closePages(): Promise<void> {
    const keeper = await this.openBlankTarget({ hidden: true, background: true });
    const pages = [...this.#topTargets.values()].filter(({ id }) => id !== keeper.id);
    await Promise.all(
      pages.map((page) => {
        const closed = deferred();
        page.channel.on("closed", closed.resolve);
        this.closeTarget(page);
        return closed.promise;
      }),
    );
    // There is nothing to delete, but this is answered after all earlier data were written.
    await keeper.channel.send("Storage.clearDataForStorageKey", { storageKey: NOBODY, storageTypes: "local_storage" });
  }

  async #takeControl(settings: EngineSettings): Promise<void> {
    const { channel } = this;
    channel.on("Fetch.requestPaused", (details) => this.#route(new PausedRequest(channel, details)));
    channel.on("Target.attachedToTarget", (attached) => this.#attached(attached));
    channel.on("Target.targetCrashed", (crash) => this.ownerOf(crash.targetId)?.crashed?.(crash));
    channel.on("closed", () => {
      for (const opened of this.#awaitedWindows.values()) opened.reject(destroyedError());
    });
    await Promise.all([
      channel.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] }),
      channel.send("Target.setDiscoverTargets", { discover: true }),
      channel.send("Target.setAutoAttach", { ...ATTACH_PAUSED, filter: [{ type: "page" }] }),
      this.certificates.guard(channel, settings.acceptsCertificate),
      routeDownloads(channel, this.scratchFolder, async (frameId, download) =>
        this.ownerOf(frameId)?.placeDownload?.(download),
      ),
    ]);
  }

  #attached({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): void {
    const target = { id: targetInfo.targetId, channel: this.channel.child(sessionId) };
    this.#topTargets.set(target.id, target);
    target.channel.on("closed", () => {
      this.#topTargets.delete(target.id);
      this.#strays.delete(target.id);
    });
    const openerId = targetInfo.openerFrameId ?? targetInfo.openerId;
    if (openerId === undefined) this.#strays.add(target.id);
    const opener = openerId === undefined || BUILT_IN_ADDRESS.test(targetInfo.url) ? undefined : this.ownerOf(openerId);
    if (opener?.adoptPopup) opener.adoptPopup(target);
    else target.channel.post("Runtime.runIfWaitingForDebugger");
  }

  #route(request: PausedRequest): void {
    const { frameId } = request.details;
    const owner = this.ownerOf(frameId);
    const awaited = this.#awaitedWindows.get(request.url);
    const target = this.#topTargets.get(frameId);
    if (BUILT_IN_ADDRESS.test(request.url)) request.proceed();
    else if (owner) owner.route(request);
    else if (awaited && target) {
      this.#strays.delete(frameId);
      awaited.resolve({ target, request });
    } else if (target && this.#strays.has(frameId)) this.#turnAway(request, target);
    else void this.#routeOnceClaimed(request);
  }

  /**
   * Blocks the requests of a tab that the browser has opened itself. On macOS, a link from another program can cause
   * this.
   */
  #turnAway(request: PausedRequest, stray: Target): void {
    request.fail("Aborted");
    if (request.details.resourceType !== "Document") return;
    this.closeTarget(stray);
    this.process.passOn(request.url);
  }

  /** Handles a request as soon as its target is known. Targets that don't belong to the program can't load anything. */
  async #routeOnceClaimed(request: PausedRequest): Promise<void> {
    const { frameId, resourceType } = request.details;
    const claimed = deferred<FrameOwner>();
    const unsubscribe = this.#claims.once(frameId, claimed.resolve);
    const owner = await within(OWNER_LIMIT_MS, "Finding a frame", claimed.promise).catch(ignore);
    unsubscribe();
    if (owner) return owner.route(request);
    request.fail("Aborted");
    const stray = this.#topTargets.get(frameId);
    if (stray && resourceType === "Document") this.closeTarget(stray);
  }
}
