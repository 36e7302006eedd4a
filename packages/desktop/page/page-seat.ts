/** The place of a page: a frame in a window's own document, or a separate top-level target. */
import type { Browser, Target } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import type { Grants } from "../session/permissions.ts";

export interface PageSeat {
  readonly browser: Browser;
  /** The top-level target, which is needed for navigation, captures and input. */
  readonly top: Channel;
  /** The number of frames above the page's main frame. */
  readonly depth: 0 | 1;
  /** Creates a frame, which replaces an earlier one. The frame of a view only gets its own target when it navigates. */
  mount(): Promise<{ readonly frameId: string; readonly target?: Target }>;
  grant(grants: Grants): Promise<void>;
  focus(): void;
  setZoom(factor: number): void;
  /** Takes a PNG of the page. */
  capture(): Promise<Uint8Array>;
  /** Whether a dialog of the browser might be blocking the page's script. */
  isInDialog(): boolean;
  release(): void;
}
