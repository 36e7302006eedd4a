import type { DesktopApp, DesktopWindow } from "@quorvel/desktop";
import type { DesktopEvent } from "../../shared/desktop/index.ts";
import type { FontScale, Installation } from "../base/index.ts";
import type { HostedSurfaceManager } from "../editor-surface/index.ts";
import type { PptxNativeHost } from "../slides-host/index.ts";

/** The main window's name among the hosts of surfaces. */
export const MAIN_HOST = "main";

export interface PptxSurfaceOptions {
  readonly app: DesktopApp;
  readonly installation: Pick<Installation, "buildFolder" | "packaged">;
  readonly fontScale: FontScale;
  readonly slides: PptxNativeHost;
  readonly window: DesktopWindow;
  /** Only a page of this address's origin may drive the surfaces. A restart of the services may change its port. */
  readonly frontendUrl: () => string;
  /** False until the conversation page has loaded, and while its services restart. */
  readonly isPageReady: () => boolean;
  readonly send: (event: DesktopEvent) => void;
  /** The conversation page is there again, and decks can be opened beside it. */
  readonly onRestored: () => void;
}

export interface Shell extends PptxSurfaceOptions {
  readonly manager: HostedSurfaceManager;
}
