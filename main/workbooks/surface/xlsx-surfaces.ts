import type { DesktopApp, Unsubscribe } from "@quorvel/desktop";
import type { DesktopEvent } from "../../../shared/desktop/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { appendLog, type Installation } from "../../base/index.ts";
import {
  AgentOpenRequests,
  EditorRequests,
  followShellPage,
  type HostedEditorIdentity,
  HostedSurfaceManager,
  isSuspended,
  MAIN_HOST,
  type RecentFiles,
  type RelayAnswer,
  recentFilesOf,
  type ShellPage,
} from "../../editor-surface/index.ts";
import type { ThreadBound, XlsxAgentHooks, XlsxFactCheckSource, XlsxNativeHost } from "../host/index.ts";
import { serveControl } from "./control.ts";
import { createXlsxResidentLimitError, resolveXlsxResidentLimit } from "./resident-limit.ts";

/** The key among the hosts of surfaces for workbooks with windows of their own. */
export const XLSX_WINDOW_HOST = "xlsx-window";

/** How long a workbook's page may take to start. */
const AGENT_OPEN_MS = 60_000;

interface XlsxSurfaceOptions {
  readonly app: DesktopApp;
  readonly installation: Pick<Installation, "packaged">;
  readonly workbooks: XlsxNativeHost;
  /** The conversation page, if workbooks are shown in it. */
  readonly shell?: Omit<ShellPage, "manager"> & {
    readonly isPageReady: () => boolean;
    readonly send: (event: DesktopEvent) => void;
  };
}

/** Adds files to the recent ones when editors open them or save under a new name. */
function keepRecent(manager: HostedSurfaceManager, host: string, recent: RecentFiles): Unsubscribe {
  const known = new Map<string, string>();
  return manager.subscribeHost(host, () => {
    for (const { surfaceId, path } of manager.snapshotForHost(host).surfaces) {
      if (path === undefined || known.get(surfaceId) === path) continue;
      known.set(surfaceId, path);
      void recent.add(path);
    }
  });
}

/** Manages the open workbooks, and connects them to the conversation page if there is one. */
export class XlsxSurfaces {
  /** The surface manager, which the quit needs. */
  readonly manager: HostedSurfaceManager;
  readonly host: string;
  /** The calls for `startLiveMcp`. */
  readonly agentHooks: XlsxAgentHooks;
  readonly #workbooks: XlsxNativeHost;
  readonly #factChecks: EditorRequests;
  readonly #subscriptions: Unsubscribe[] = [];

  constructor({ app, installation, workbooks, shell }: XlsxSurfaceOptions) {
    const limit = resolveXlsxResidentLimit(installation.packaged, process.env.QUORVEL_XLSX_MAX_RESIDENT_SURFACES);
    const manager = new HostedSurfaceManager({
      editors: workbooks,
      maxResidentSurfaces: limit,
      noun: "XLSX",
      limitError: () => createXlsxResidentLimitError(limit),
      savesWhenAsked: true,
      hasOwnWindows: !shell,
    });
    appendLog(`[xlsx-native] resident surface limit=${limit}`, "INFO", "xlsx-native");
    this.manager = manager;
    this.host = shell ? MAIN_HOST : XLSX_WINDOW_HOST;
    this.#workbooks = workbooks;
    const send = (event: DesktopEvent) => {
      if (!shell?.isPageReady() || shell.window.isDestroyed || isSuspended({ manager })) {
        throw new Error("Shell unavailable");
      }
      shell.send(event);
    };
    this.#factChecks = new EditorRequests(send, "工作簿绑定已变化");
    const opens = new AgentOpenRequests((request) => send({ type: "xlsx-open-file", ...request }), AGENT_OPEN_MS);
    this.agentHooks = {
      openWorkbook: shell ? (...file) => opens.open(...file) : (...file) => this.#openForAgent(...file),
      updateTaskUsage: (usage) => manager.updateTaskUsage(usage),
    };
    manager.registerHost(this.host);
    this.#subscriptions.push(keepRecent(manager, this.host, recentFilesOf(app, "xlsx")));
    if (shell) {
      workbooks.registerShellWindow(MAIN_HOST, shell.window);
      this.#subscriptions.push(
        ...serveControl({ app, manager, workbooks, factChecks: this.#factChecks, opens, ...shell }),
        ...followShellPage({ ...shell, manager }),
      );
    }
    manager.startIdleReaper();
  }

  /** Opens a workbook that the person has chosen. Files handed over by the system have to be of the usual type. */
  async openChosen(path: string): Promise<void> {
    await this.openPath(path, true);
  }

  /** Opens a workbook that the system has handed over. Throws an error with an `XLSX_OPEN_` code if it is refused. */
  async openPath(path: string, isChosen = false): Promise<SurfaceHandle> {
    const workbook = await this.#workbooks.showIfOpen(path);
    const shown = workbook && this.manager.findSurfaceOf(this.host, workbook);
    if (shown) return shown;
    const grantId = await this.#workbooks.issueHostedOpenGrant(path, isChosen);
    try {
      return await this.manager.openAuthorized(this.host, { source: "open-grant", grantId });
    } catch (error) {
      this.#workbooks.revokeHostedOpenGrant(grantId);
      throw error;
    }
  }

  /**
   * Opens a workbook for an agent. Without a conversation page, the workbook gets a window and is bound to the thread
   * at once.
   */
  async #openForAgent(path: string, threadId: string): Promise<SurfaceHandle> {
    // The backend has made sure that the agent may reach the file, of whichever type it is.
    const { surfaceId, surfaceEpoch } = await this.openPath(path, true);
    const surface = { surfaceId, surfaceEpoch };
    this.#workbooks.bindAgentThread(threadId, this.manager.getHostedIdentity(surface, this.host));
    return surface;
  }

  async openUntitled(): Promise<void> {
    await this.manager.openAuthorized(this.host, { source: "untitled" });
  }

  /** Opens a workbook with recovered work. One without a file is opened as a new workbook. */
  readonly openRecovered = (path: string | undefined): Promise<void> =>
    path === undefined ? this.openUntitled() : this.openChosen(path);

  /** Notes a thread's workbook, which its tasks now protect from being closed. */
  onThreadBound({ identity, host, threadId }: ThreadBound): void {
    const surface = this.manager.findSurfaceOf(this.host, identity);
    if (!surface) throw new Error("XLSX current authoritative surface is unavailable");
    this.manager.registerThread(surface, host, threadId);
  }

  /** The workbook behind a surface that an agent names. */
  resolveMcpSurface(surface: SurfaceHandle): HostedEditorIdentity | undefined {
    try {
      return this.manager.getHostedIdentity(surface, this.host);
    } catch {
      return undefined;
    }
  }

  async factCheck(source: XlsxFactCheckSource): Promise<RelayAnswer> {
    const { requestId, threadId, title, identity } = source;
    const refusal = () =>
      this.#workbooks.isFactCheckCurrent(source) ? undefined : "工作簿已关闭或切换，请重新点击核查";
    const surface = this.manager.findSurfaceOf(this.host, identity);
    const refused = refusal();
    if (!surface || refused) return { ok: false, error: refused ?? "工作簿已关闭或切换，请重新点击核查" };
    return this.#factChecks.request({ type: "xlsx-factcheck", requestId, threadId, title, surface }, refusal);
  }

  dispose(): void {
    for (const unsubscribe of this.#subscriptions.splice(0)) unsubscribe();
  }
}
