/** Creates the main window, which first shows the splash page. */
import { readFileSync } from "node:fs";
import type { DesktopPage, DesktopWindow, Permission } from "@quorvel/desktop";
import {
  DESKTOP_REQUEST_CHANNEL,
  PPTX_SURFACE_CHANNELS,
  PPTX_SURFACE_MODE_SWITCH,
  type PptxSurfaceMode,
  XLSX_SURFACE_CHANNELS,
  XLSX_SURFACE_MODE_SWITCH,
  type XlsxSurfaceMode,
} from "../../shared/desktop/index.ts";
import { deferred, errorMessage } from "../../shared/index.ts";
import {
  appendLog,
  bridgePath,
  FIRST_SIZE,
  iconPath,
  isSchemeUri,
  logUnsupported,
  pagePath,
  readWindowPlacement,
  withoutQueries,
} from "../base/index.ts";
import { isAllowedNavigationUrl } from "./allow-list.ts";
import { getWindowState, send } from "./controls.ts";
import { offerDeveloperTools } from "./developer-tools.ts";
import { MIN_WINDOW_HEIGHT, MIN_WINDOW_WIDTH } from "./geometry.ts";
import { logWindow } from "./log.ts";
import { openInBrowser } from "./outside-browser.ts";
import { injectWebDiagnostics } from "./page-diagnostics.ts";
import type { WindowRecord } from "./state.ts";
import { isWindowActivationSuppressed, resolveDesktopWindowMode } from "./window-mode.ts";

const POPUP_SIZE = { width: 760, height: 720 };
const LOGGED_URI_LENGTH = 60;

export interface CreationOptions {
  readonly pptxSurfaceMode: PptxSurfaceMode;
  readonly xlsxSurfaceMode: XlsxSurfaceMode;
  /** The origin to which the window must send cookies: the local services, or a development server. */
  readonly frontendOrigin: string;
}

/** The channels that the bridge script `bridges/main-window` uses. */
const BRIDGE_CHANNELS = [
  DESKTOP_REQUEST_CHANNEL,
  PPTX_SURFACE_CHANNELS.control,
  PPTX_SURFACE_CHANNELS.theme,
  XLSX_SURFACE_CHANNELS.control,
];
const PERMISSIONS: readonly Permission[] = ["microphone", "loopback-network", "fullscreen", "clipboard-write"];
/** The colour of the splash picture's corners. It is shown until the picture is drawn. */
const BACKGROUND = "#FEF5F2";
const STATE_QUIET_MS = 150;

export async function openWindow(record: WindowRecord, options: CreationOptions): Promise<DesktopWindow> {
  const { app, installation } = record;
  const mode = resolveDesktopWindowMode(installation);
  app.defaultSession.setPermissionHandler((permission) => PERMISSIONS.includes(permission));
  const placement = readWindowPlacement(record.preferences);
  const window = await app.createWindow({
    title: "Lumaro",
    icon: readFileSync(iconPath(installation)),
    bounds: placement ?? FIRST_SIZE,
    minimumSize: { width: MIN_WINDOW_WIDTH, height: MIN_WINDOW_HEIGHT },
    backgroundColor: BACKGROUND,
    show: mode !== "hidden",
    traits: mode === "inactive" ? ["show-inactive"] : [],
    firstPartyWith: options.frontendOrigin,
    bridge: {
      script: { path: bridgePath(installation, "main-window") },
      channels: BRIDGE_CHANNELS,
      startArguments: [
        PPTX_SURFACE_MODE_SWITCH + options.pptxSurfaceMode,
        XLSX_SURFACE_MODE_SWITCH + options.xlsxSurfaceMode,
      ],
    },
  });
  record.window = window;
  if (placement?.isMaximized && !isWindowActivationSuppressed(installation)) void window.setState("maximized");
  window.unmet.forEach(logUnsupported);
  window.page.setZoomFactor(record.fontScale.getFontScale());
  if (process.env.SUPPORT_DEV_TOOLS === "1") offerDeveloperTools(window, record.preferences);
  window.page.on("dom-ready", () => void injectWebDiagnostics(window.page));
  guardNavigation(record, window.page);
  reportState(record, window);
  window.on("close", (request) => {
    logWindow(`close event (closeActionHandler set=${record.closeActionHandler !== undefined})`);
    // The window exists until the process ends, so the close itself is prevented.
    request.preventDefault();
    if (record.closeActionHandler) record.closeActionHandler();
    else void app.quit();
  });
  window.on("closed", () => logWindow("main window closed"));
  appendLog(`[window] main window created; its splash page is ${pagePath(installation, "splash")}`);
  return window;
}

export interface Splash {
  /** Resolves when the page's document has been loaded, but not drawn yet. */
  readonly arrived: Promise<void>;
  readonly shown: Promise<void>;
}

/**
 * Shows the splash page. Both promises also settle if the page couldn't be loaded. It has an address that can be shown
 * when an edition can't start because its carrier's assistant is missing.
 */
export function showSplash(page: DesktopPage, { installation }: WindowRecord, pellixDownloadUrl = ""): Splash {
  const arrived = deferred();
  page.once("navigated", () => arrived.resolve());
  const shown = page.loadFile(pagePath(installation, "splash"), { query: { pellix: pellixDownloadUrl } }).then(
    () => logWindow("splash shown"),
    (error) => logWindow(`splash load failed: ${errorMessage(error)}`, "WARN"),
  );
  void shown.then(arrived.resolve);
  return { arrived: arrived.promise, shown };
}

function reportState(record: WindowRecord, window: DesktopWindow): void {
  let timer: NodeJS.Timeout | undefined;
  const pushSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(() => send(record, { type: "window-state", ...getWindowState(record) }), STATE_QUIET_MS);
  };
  window.on("resize", pushSoon);
  window.on("move", pushSoon);
  window.on("state-changed", (state, previous) => {
    if (state === "minimized") logWindow("minimized");
    else if (previous === "minimized") logWindow("restored from minimized");
    else if (state === "maximized" || previous === "maximized") {
      logWindow(state === "maximized" ? "maximized" : "unmaximized");
      pushSoon();
    }
  });
}

/** Restricts where a page of the main window can navigate, and handles its requests for new windows. */
function guardNavigation(record: WindowRecord, page: DesktopPage): void {
  const activates = (url: string, way: string): boolean => {
    if (!record.activationHandler || !isSchemeUri(url)) return false;
    logWindow(`intercepted ${way} activation: ${withoutQueries(url).slice(0, LOGGED_URI_LENGTH)}…`);
    record.activationHandler(url);
    return true;
  };

  page.on("will-navigate", ({ url, preventDefault }) => {
    if (activates(url, "in-window")) return preventDefault();
    if (isAllowedNavigationUrl(url, record.domains)) return;
    preventDefault();
    logWindow(`blocked navigation to ${withoutQueries(url)}`, "WARN");
  });

  page.setWindowOpenHandler(({ url, isPopup }) => {
    if (activates(url, "new-window")) return false;
    // The page opens an empty window first, and then loads the provider's page for an authorisation into it.
    if (url === "about:blank" && isPopup) {
      logWindow("allowing OAuth popup (features=popup)");
      return true;
    }
    void openInBrowser(record, url);
    return false;
  });

  record.app.on("popup-opened", (popup) => popup.opener === page && void popup.setBounds(POPUP_SIZE));
}
