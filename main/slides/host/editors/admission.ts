/** Turns a page into an editor, either in a window of its own or in a view. */
import type { DesktopPage, PageOptions } from "@quorvel/desktop";
import {
  formatSlidesStartArguments,
  PHASE3_PUBLIC_CONTRACT_HASH,
  SLIDES_BRIDGE_CHANNELS,
} from "../../../../pptx-runtime/contract/index.ts";
import type { Actor } from "../../../../pptx-runtime/workspace/index.ts";
import { AsyncMutex, deferred, ended } from "../../../../shared/index.ts";
import {
  appendLog,
  bridgePath,
  type LogLevel,
  pagePath,
  pinZoomFactorOnDomReady,
  setZoomFactorOnDomReady,
} from "../../../base/index.ts";
import { editorActorId, newPathGrant, newViewEpoch } from "../../ipc/index.ts";
import { routeMenuKeys } from "../input/menu-keys.ts";
import type { Editor, EditorFile } from "../state/editor.ts";
import { SLIDES_PAGE, type SlidesHost } from "../state/host.ts";

export interface EditorStart {
  readonly file: EditorFile;
  /** The actor whose open access the new page takes over. If absent, the page opens the file. */
  readonly resumingAs?: Actor;
  readonly role?: Editor["role"];
}

/** Where the page is shown, and what happens if it crashes or wants to reload. */
interface Seat extends Pick<Editor, "page" | "window" | "containCrash"> {
  handOverReload(): void;
}

type PreparedView = Awaited<ReturnType<typeof prepareView>>;

/** Prepares the options that are needed before the page is created. */
export async function prepareView(host: SlidesHost, start: EditorStart, { ownWindow = false } = {}) {
  // The browser takes a while to create the window and the page's process, so the document is read meanwhile.
  if (!start.resumingAs) void ended(host.workspace.prepareOpen(start.file.path));
  host.aiSettingsRevision = await host.ai.service.settingsRevision();
  const viewEpoch = newViewEpoch();
  const pathGrant = start.resumingAs ? undefined : newPathGrant(start.file.path);
  const autoSave = await host.preferences.getAutoSave();
  const startArguments = formatSlidesStartArguments({
    openGrant: pathGrant?.token,
    viewEpoch,
    contractHash: PHASE3_PUBLIC_CONTRACT_HASH,
    autoSave: autoSave.enabled,
    ownWindow,
  });
  const script = { path: bridgePath(host.options.installation, SLIDES_PAGE) };
  const pageOptions: PageOptions = {
    session: host.session,
    bridge: { script, besideModules: true, channels: SLIDES_BRIDGE_CHANNELS, startArguments },
  };
  return { ...start, viewEpoch, pathGrant, pageOptions, autoSave };
}

export function admitEditor(host: SlidesHost, view: PreparedView, seat: Seat): Editor {
  const { page, window, containCrash } = seat;
  const { file, viewEpoch, pathGrant, role = "editor" } = view;
  const actor: Actor = view.resumingAs ?? {
    kind: "human",
    actorId: editorActorId(page.id),
    permissions: new Set(["read", "write", "save", "manage-views"]),
  };
  const editor: Editor = {
    id: page.id,
    page,
    window,
    containCrash,
    actor,
    viewEpoch,
    file,
    role,
    hasSwitchedDocument: false,
    mounted: deferred(),
    hasShownDocument: false,
    crashHandling: false,
    publicApiEventSequence: 0,
    internalEventSequence: 0,
    clientSequences: new Map(),
    autoSaveObservedVersion: view.autoSave.preferenceVersion,
    flushTurn: new AsyncMutex(),
    snapshotTurn: new AsyncMutex(),
    recentPathGrants: new Map(),
    exportGrants: { folder: new Map(), pdf: new Map() },
    exportedFiles: new Set(),
  };
  host.editors.set(editor.id, editor);
  host.registry.register({
    webContentsId: page.id,
    viewEpoch,
    locationPolicy: host.locationPolicy,
    actor,
    pathGrant,
    role,
  });

  page.on("renderer-gone", containCrash);
  page.on("unresponsive", containCrash);
  page.on("focus", () => {
    if (role === "editor") host.lastFocused = editor;
  });
  // The page's grant and epoch are only valid for one document, so it can't navigate, and can't even reload.
  page.on("will-navigate", (request) => {
    request.preventDefault();
    if (host.locationPolicy.allowsMainFrame(request.url)) seat.handOverReload();
  });
  if (role === "editor") routeMenuKeys(host, editor);
  logPage(page);
  return editor;
}

export function loadEditor({ options }: SlidesHost, editor: Editor): Promise<void> {
  const { devRendererUrl, installation, fontScale } = options;
  if (editor.role === "audience") {
    fontScale.excludeWindowFromFontScale(editor.window);
    pinZoomFactorOnDomReady(editor, 1);
  } else {
    setZoomFactorOnDomReady(editor, fontScale.getFontScale());
  }
  return devRendererUrl ? editor.page.load(devRendererUrl) : editor.page.loadFile(pagePath(installation, SLIDES_PAGE));
}

/** Logs whether the page has loaded, and its errors. */
function logPage(page: DesktopPage): void {
  const log = (message: string, level: LogLevel) => appendLog(`[pptx-renderer] ${message}`, level, "pptx-native");
  page.on("load-finished", () => log("loaded", "INFO"));
  page.on("load-failed", ({ code, errorNumber }) => {
    // Closing a page while it loads isn't a failure.
    if (code !== "ERR_ABORTED") log(`load failed (${errorNumber}): ${code}`, "ERROR");
  });
  page.on("console", ({ level, message }) => {
    if (level === "warning" || level === "error") log(`${level}: ${message}`, level === "error" ? "ERROR" : "WARN");
  });
}
