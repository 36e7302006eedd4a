/** The bridge script of every page of the main window: the splash, the conversation page and the recovery page. */
import type { BridgeHost } from "@quorvel/desktop";
import { DESKTOP_GLOBAL, DESKTOP_WINDOW_EVENT } from "../../shared/desktop/index.ts";
import { desktopAccess } from "./desktop-access.ts";
import { createPptxSurfaceControl, createXlsxSurfaceControl, reportTheme } from "./surface-control.ts";

declare const desktopBridge: BridgeHost;

const redispatch = (detail: unknown) => dispatchEvent(new CustomEvent(DESKTOP_WINDOW_EVENT, { detail }));

desktopBridge.expose(DESKTOP_GLOBAL, desktopAccess(desktopBridge, redispatch));
desktopBridge.expose("pptxSurface", createPptxSurfaceControl(desktopBridge));
desktopBridge.expose("xlsxSurface", createXlsxSurfaceControl(desktopBridge));
reportTheme(desktopBridge);
