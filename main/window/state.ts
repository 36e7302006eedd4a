/** What the main window's concerns share. It exists before the window does, so that handlers can be installed ahead. */
import type { DesktopApp, DesktopScreen, DesktopWindow } from "@quorvel/desktop";
import type { FontScale, Installation, Preferences } from "../base/index.ts";
import type { MakerDomains } from "./allow-list.ts";

export interface MainWindowOptions {
  readonly app: DesktopApp;
  readonly installation: Installation;
  readonly preferences: Preferences;
  readonly fontScale: FontScale;
}

export interface WindowRecord extends MainWindowOptions {
  readonly domains: MakerDomains;
  window?: DesktopWindow;
  /** For `watchDisplays`. */
  screen?: Promise<DesktopScreen | undefined>;
  /** Until it is installed, a close quits. */
  closeActionHandler?: () => void;
  /** Until it is installed, the program's own addresses are like any other. */
  activationHandler?: (uri: string) => void;
}

export function liveWindow({ window }: WindowRecord): DesktopWindow | undefined {
  return window?.isDestroyed ? undefined : window;
}
