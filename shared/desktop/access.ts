/** The bridge between the main window's pages and the main process. */
import type { PptxSurfaceControl, XlsxSurfaceControl } from "../surfaces/index.ts";
import type { DesktopEvent, DesktopEventType } from "./events.ts";
import type { DesktopData, DesktopMethod } from "./requests.ts";
import type { BridgeRequest, BridgeResult } from "./results.ts";

export const DESKTOP_REQUEST_CHANNEL = "desktop:request";
export const DESKTOP_EVENT_CHANNEL = "desktop:event";
export const DESKTOP_GLOBAL = "quorvelDesktop";
/** The event under which the page's window also dispatches every desktop event, as its `detail`. */
export const DESKTOP_WINDOW_EVENT = "quorvel:desktop-event";

/** The channels with which the page controls the editors that the main process lays over it. */
export const PPTX_SURFACE_CHANNELS = {
  control: "pptx-surface:control",
  event: "pptx-surface:event",
  /** Sends the name of the page's theme whenever it changes. */
  theme: "pptx-surface:theme",
};

/** The same channels for workbooks. */
export const XLSX_SURFACE_CHANNELS = { control: "xlsx-surface:control", event: "xlsx-surface:event" };

/** Arguments with which the main window's pages are started. Each is followed by a mode. */
export const PPTX_SURFACE_MODE_SWITCH = "--quorvel-pptx-surface-mode=";
export const XLSX_SURFACE_MODE_SWITCH = "--quorvel-xlsx-surface-mode=";
export type PptxSurfaceMode = "native-view" | "native-window";
export type XlsxSurfaceMode = "embedded" | "independent-window" | "off";

export interface DesktopAccess {
  /** "win32", "darwin" or "linux". */
  readonly platform: string;
  /** A refused request also returns a result. The promise is only rejected when the channel is closed. */
  invoke<Method extends DesktopMethod>(request: BridgeRequest<Method>): Promise<BridgeResult<DesktopData<Method>>>;
  /** The path of a file that was dropped or picked. Empty for other objects. */
  localPathOfFile(file: unknown): Promise<string>;
  /** Returns a function that ends the subscription. */
  subscribe<Type extends DesktopEventType>(type: Type, callback: (event: DesktopEvent<Type>) => void): () => void;
}

/** The global variables of a page. In an ordinary browser, `quorvelDesktop` is missing. */
export interface DesktopGlobals {
  readonly [DESKTOP_GLOBAL]?: DesktopAccess;
  readonly pptxSurface?: PptxSurfaceControl;
  readonly xlsxSurface?: XlsxSurfaceControl;
}
