import type { DesktopApp } from "@quorvel/desktop";
import type { DesktopEvent } from "../../../shared/desktop/index.ts";
import type { Installation } from "../../base/index.ts";
import type { HostedSurfaceManager, ShellPage } from "../../editor-surface/index.ts";
import type { SlidesBesideConversation } from "../host/index.ts";

export interface PptxSurfaceOptions extends Omit<ShellPage, "manager"> {
  readonly app: DesktopApp;
  readonly installation: Pick<Installation, "buildFolder" | "packaged">;
  readonly slides: SlidesBesideConversation;
  /** Whether the conversation page can be used. False until it has loaded, and while its services restart. */
  readonly isPageReady: () => boolean;
  readonly send: (event: DesktopEvent) => void;
}

export interface Shell extends PptxSurfaceOptions {
  readonly manager: HostedSurfaceManager;
}
