/** What the main window's bridge gives a page, and the names on which bridge and main process agree. */
import type { PptxSurfaceControl, XlsxSurfaceControl } from "../surfaces/index.ts";
import type { DesktopEvent, DesktopEventType } from "./events.ts";
import type { DesktopData, DesktopMethod } from "./requests.ts";
import type { BridgeRequest, BridgeResult } from "./results.ts";

export const DESKTOP_REQUEST_CHANNEL = "desktop:request";
export const DESKTOP_EVENT_CHANNEL = "desktop:event";
export const DESKTOP_GLOBAL = "quorvelDesktop";
/** Every desktop event is dispatched on the page's window under this name too, as the event's `detail`. */
export const DESKTOP_WINDOW_EVENT = "quorvel:desktop-event";

/** On these the page drives the editors that the main process lays over it. */
export const PPTX_SURFACE_CHANNELS = {
  control: "pptx-surface:control",
  event: "pptx-surface:event",
  /** The name of the page's theme, whenever it changes. */
  theme: "pptx-surface:theme",
};

/** The same for workbooks. */
export const XLSX_SURFACE_CHANNELS = { control: "xlsx-surface:control", event: "xlsx-surface:event" };

/** Start arguments of the main window's pages, each followed by its mode. */
export const PPTX_SURFACE_MODE_SWITCH = "--quorvel-pptx-surface-mode=";
export const XLSX_SURFACE_MODE_SWITCH = "--quorvel-xlsx-surface-mode=";
export type PptxSurfaceMode = "native-view" | "native-window";
export type XlsxSurfaceMode = "embedded" | "independent-window" | "off";

export interface DesktopAccess {
  /** "win32", "darwin" or "linux". */
  readonly platform: string;
  /** A refusal is a result too: this rejects only when the channel itself is gone. */
  invoke<Method extends DesktopMethod>(request: BridgeRequest<Method>): Promise<BridgeResult<DesktopData<Method>>>;
  /** The path of a file that was dropped or picked; the empty text for anything else. */
  localPathOfFile(file: unknown): Promise<string>;
  /** Answers the function that ends the subscription. */
  subscribe<Type extends DesktopEventType>(type: Type, callback: (event: DesktopEvent<Type>) => void): () => void;
}

/** A page's globals: `(globalThis as DesktopGlobals).quorvelDesktop` is absent in an ordinary browser. */
export interface DesktopGlobals {
  readonly [DESKTOP_GLOBAL]?: DesktopAccess;
  readonly pptxSurface?: PptxSurfaceControl;
  readonly xlsxSurface?: XlsxSurfaceControl;
}
