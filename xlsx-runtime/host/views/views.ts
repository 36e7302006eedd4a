/** The pages that show workbooks, as views within a window or in windows of their own. */
import { dirname } from "node:path";
import type { DesktopPage, DesktopView, DesktopWindow, PageOptions, ViewOptions } from "@quorvel/desktop";
import { deferred, ended, errorMessage } from "../../../shared/index.ts";
import { WORKBOOK_VIEW_CHANNELS } from "../../../shared/workbook/index.ts";
import { requestSheetsClose } from "../closing/guard.ts";
import { closeSession } from "../sessions/calls.ts";
import { log, requireRuntime, viewOf } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";

const SESSION = "workbooks";
const PERMISSIONS: readonly string[] = ["fullscreen", "clipboard-write"];
const WINDOW = {
  title: "Lumaro Sheets",
  minimumSize: { width: 800, height: 600 },
  bounds: { width: 1280, height: 860 },
};

interface SheetsViewOptions extends Pick<ViewOptions, "bounds"> {
  /** The page is loaded in advance, and waits until `queueWorkbookForView` tells what it is needed for. */
  readonly isForLater?: boolean;
}

/** Creates a view for a window. It is hidden at first, and always stays in this window. */
export function createSheetsView(
  owner: DesktopWindow,
  { isForLater = false, ...options }: SheetsViewOptions = {},
): DesktopView {
  const view = owner.createView({ ...pageOptions(), ...options });
  admit(view.page, owner, isForLater ? undefined : "blank");
  return view;
}

/** Creates a window with the file, or with a new workbook. Before it is closed, it asks about unsaved changes. */
export async function createSheetsWindow(path?: string): Promise<DesktopWindow> {
  const { app } = requireRuntime().options;
  const window = await app.createWindow({ ...WINDOW, ...pageOptions() });
  admit(window.page, window, path === undefined ? "blank" : { path });
  window.on("close", (request) => {
    request.preventDefault();
    void requestSheetsClose(window.page, window).then(
      (mayClose) => mayClose && window.destroy(),
      (error) => log(`the close guard failed: ${errorMessage(error)}`, "ERROR"),
    );
  });
  return window;
}

/** Prepares the file that the view opens when its page is ready. If there is no path, it creates a new workbook. */
export function queueWorkbookForView(page: DesktopPage, path: string | undefined): void {
  const view = viewOf(page);
  view.queued = path === undefined ? "blank" : { path };
  view.purpose.resolve();
}

/**
 * Waits until the view has opened its file or asks the person about it. Throws the error if the file can't be opened.
 */
export function untilSheetsViewHasFile(page: DesktopPage): Promise<void> {
  return viewOf(page).firstOpening.promise;
}

/** Sets the id with which the program refers to the view's current workbook. */
export function registerSheetsWorkbookSession(page: DesktopPage, workbookSessionId: string): void {
  viewOf(page).workbookSessionId = workbookSessionId;
}

function pageOptions(): PageOptions {
  const { app, preloadPath } = requireRuntime().options;
  const session = app.session(SESSION);
  session.setPermissionHandler((permission) => PERMISSIONS.includes(permission));
  return { session, bridge: { script: { path: preloadPath }, channels: WORKBOOK_VIEW_CHANNELS } };
}

/** Registers a view. The page is loaded a moment later, so that the caller can add listeners and prepare a file. */
function admit(page: DesktopPage, window: DesktopWindow, queued: SheetsView["queued"]): void {
  const { views, options } = requireRuntime();
  // Starts the sidecar while the page is being loaded.
  options.sidecarClient();
  const firstOpening = deferred();
  const purpose = deferred();
  if (queued) purpose.resolve();
  const view: SheetsView = {
    page,
    window,
    queued,
    purpose,
    firstOpening,
    sessions: new Map(),
    exportedPdfs: new Set(),
    work: 0,
    saves: new Map(),
    talk: { requests: 0, lastAt: Date.now() },
  };
  views.set(page.id, view);
  const giveUp = () => firstOpening.reject(new Error("The workbook's page has gone"));
  page.on("renderer-gone", giveUp);
  page.on("destroyed", () => {
    giveUp();
    views.delete(page.id);
    closeAll(view);
    void ended(options.attachments.revokeView(page.id));
  });
  page.on("will-navigate", (request) => !request.isReload && request.preventDefault());
  page.on("navigated", () => restart(view));
  queueMicrotask(() => void load(page));
}

async function load(page: DesktopPage): Promise<void> {
  const { rendererUrl, rendererFile } = requireRuntime().options;
  try {
    await (rendererUrl ? page.load(rendererUrl) : page.loadFile(rendererFile, { root: dirname(rendererFile) }));
  } catch (error) {
    if (!page.isDestroyed) log(`the page of a workbook did not load: ${errorMessage(error)}`, "ERROR");
  }
}

/** A reloaded page doesn't know the previous document's workbook, and opens it again. */
function restart(view: SheetsView): void {
  view.pendingEdits = undefined;
  if (view.awaitsHandOver) {
    view.awaitsHandOver = false;
    return;
  }
  const { bound } = view;
  if (!bound) return;
  const path = bound.file.path;
  view.queued = path === undefined ? "blank" : { path };
  closeAll(view);
}

function closeAll(view: SheetsView): void {
  for (const session of view.sessions.values()) closeSession(view, session);
}
