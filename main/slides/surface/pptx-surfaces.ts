import type { Unsubscribe } from "@quorvel/desktop";
import { deferred, withDeadline } from "../../../shared/index.ts";
import type { SurfaceHandle, SurfaceHostSnapshot } from "../../../shared/surfaces/index.ts";
import { appendLog } from "../../base/index.ts";
import {
  AgentOpenRequests,
  allowsFrameUrl,
  EditorRequests,
  followShellPage,
  type HostedEditorOpenRequest,
  HostedSurfaceManager,
  isSuspended,
  MAIN_HOST,
  MAX_RESIDENT_SURFACES,
  resolveDevelopmentSurfaceLimit,
  type SendToPage,
  SurfaceRefusal,
} from "../../editor-surface/index.ts";
import { cannotOpen, type SurfaceAdmission } from "../host/index.ts";
import { type AgentHooks, agentHooks } from "./agent-hooks.ts";
import { PptxCloseDialogView } from "./close-dialog-view.ts";
import { serveControl } from "./control.ts";
import { serveEditorRequests } from "./editor-requests.ts";
import type { PptxSurfaceOptions, Shell } from "./state.ts";

type Surfaces = SurfaceHostSnapshot["surfaces"];

/** How long the page may take to open a file. It first asks the backend about the file. */
const PAGE_OPENS_MS = 20_000;

/**
 * The slides editors of the main window. While this exists, they are connected to the window's page and to the agent
 * server.
 */
export class PptxSurfaces {
  /** The admission of surfaces, for the lifecycle port. */
  readonly admission: SurfaceAdmission;
  /** The hooks for `startLiveMcp`. */
  readonly agentHooks: AgentHooks;
  readonly #shell: Shell;
  readonly #subscriptions: Unsubscribe[];

  constructor(options: PptxSurfaceOptions) {
    const shell = { ...options, manager: createManager(options) };
    const send: SendToPage = (event) => {
      const canTake = shell.isPageReady() && !shell.window.isDestroyed && !isSuspended(shell);
      if (!canTake) throw new Error("The Lumaro conversation panel is unavailable");
      shell.send(event);
    };
    const relays = { factChecks: new EditorRequests(send), translations: new EditorRequests(send) };
    const opens = new AgentOpenRequests((request) => send({ type: "pptx-open-copy", ...request }));
    const closeDialog = new PptxCloseDialogView(shell, () => visibleEditor(shell));
    this.#shell = shell;
    this.admission = shell.manager;
    this.agentHooks = agentHooks(shell, opens);
    this.#subscriptions = [
      ...serveEditorRequests(shell, relays),
      ...serveControl(shell, { ...relays, opens, closeDialog }),
      ...followShellPage(shell),
      () => closeDialog.dispose(),
    ];
  }

  /** Tells whether the conversation is shown, so that a deck can be opened beside it. */
  get isShowingConversation(): boolean {
    return !isSuspended(this.#shell) && allowsFrameUrl(this.#shell, this.#shell.window.page.url);
  }

  /**
   * Opens a file that the main process has been given, as by the command line. Resolves when an editor shows the file,
   * since nothing else would tell the person that it can't be opened.
   */
  async openPath(path: string): Promise<SurfaceHandle> {
    const { manager, slides } = this.#shell;
    const editor = await slides.showIfOpen(path);
    const shown = editor && manager.findSurfaceOf(MAIN_HOST, editor);
    if (shown) return shown;
    return this.#open({ source: "open-grant", grantId: await slides.issueHostedOpenGrant(path) }, path);
  }

  /** Waits for a file that the conversation page was asked to open. Returns whether an editor shows it. */
  async pageOpens(path: string): Promise<boolean> {
    const find = (surfaces: Surfaces) => surfaces.find((surface) => surface.path === path)?.surfaceId;
    const surfaceId = await waitForSurface(this.#shell, find, PAGE_OPENS_MS);
    if (surfaceId !== undefined) await hasOpened(this.#shell, surfaceId, path);
    return surfaceId !== undefined;
  }

  async openUntitled(): Promise<void> {
    await this.#open({ source: "untitled" });
  }

  async #open(request: HostedEditorOpenRequest, path?: string): Promise<SurfaceHandle> {
    const { surfaceId, surfaceEpoch } = await this.#shell.manager.openAuthorized(MAIN_HOST, request);
    await hasOpened(this.#shell, surfaceId, path);
    return { surfaceId, surfaceEpoch };
  }

  /**
   * Lets the person choose a presentation and opens it. Undefined if they cancel. Other windows can open presentations
   * meanwhile.
   */
  async pickAndOpen(): Promise<SurfaceHandle | undefined> {
    const path = await this.#shell.slides.pickHostedDeck(MAIN_HOST);
    return path === undefined ? undefined : this.openPath(path);
  }

  dispose(): void {
    for (const unsubscribe of this.#subscriptions.splice(0)) unsubscribe();
  }
}

/** Calls `find` until it finds something among the editors. Undefined after the time limit. */
async function waitForSurface<Found>(
  { manager }: Shell,
  find: (surfaces: Surfaces) => Found | undefined,
  patienceMs = Number.POSITIVE_INFINITY,
): Promise<Found | undefined> {
  const seen = deferred<Found | undefined>();
  function look() {
    const found = find(manager.snapshotForHost(MAIN_HOST).surfaces);
    if (found !== undefined) seen.resolve(found);
  }
  const stop = manager.subscribeHost(MAIN_HOST, look);
  look();
  return withDeadline(seen.promise, patienceMs, () => undefined).finally(stop);
}

async function hasOpened(shell: Shell, surfaceId: string, path?: string): Promise<void> {
  const lifecycle = await waitForSurface(shell, (surfaces) => {
    const now = surfaces.find((surface) => surface.surfaceId === surfaceId)?.lifecycle ?? "disposed";
    return now === "awaiting-handshake" ? undefined : now;
  });
  if (lifecycle === "failed-terminal") throw cannotOpen(path);
}

function createManager({ slides, window, installation }: PptxSurfaceOptions): HostedSurfaceManager {
  const limit = installation.packaged
    ? MAX_RESIDENT_SURFACES
    : resolveDevelopmentSurfaceLimit(process.env.QUORVEL_PPTX_MAX_RESIDENT_SURFACES);
  const atLimit = `最多可同时打开 ${limit} 份 PPT，其他会话中的文稿也会计入。请结束编辑或关闭一份后重试。`;
  const manager = new HostedSurfaceManager({
    editors: slides,
    maxResidentSurfaces: limit,
    noun: "PPT",
    limitError: () => new SurfaceRefusal("PPT_EDITOR_LIMIT_REACHED", atLimit),
  });
  appendLog(`[pptx-native] resident surface limit=${limit}`, "INFO", "pptx-native");
  slides.registerShellWindow(MAIN_HOST, window);
  manager.registerHost(MAIN_HOST);
  manager.startIdleReaper();
  return manager;
}

function visibleEditor({ manager, slides }: Shell) {
  const shown = manager.snapshotForHost(MAIN_HOST).surfaces.find(({ visibility }) => visibility === "visible");
  const identity = shown && manager.resolveHostedEditor(shown);
  return identity && slides.getHostedPage(identity);
}
