/** The events of a page in the main process. Their addresses are in the program's form. */
import type { Refusable } from "../base/events.ts";
import type { Point } from "../base/rectangles.ts";
import type { KeyInput, MouseInput } from "../bridge/wire-messages.ts";
import type { LoadError } from "./load-error.ts";

export interface NavigationRequest extends Refusable {
  readonly url: string;
  readonly isRedirect: boolean;
  readonly isReload: boolean;
}

export interface ConsoleMessage {
  readonly level: "debug" | "info" | "warning" | "error";
  readonly message: string;
}

export interface RendererGone {
  readonly reason: "crashed" | "killed" | "oom" | "launch-failed" | "unknown";
  readonly exitCode: number;
}

export interface PageEvents {
  /**
   * The page is about to navigate to another document, or a server has redirected it. Only http and https are possible;
   * with any other scheme, the page always stays where it is.
   */
  "will-navigate": [NavigationRequest];
  /** The main frame has begun to load another document, whatever the reason is. */
  "load-started": [url: string];
  navigated: [url: string];
  "navigated-in-page": [url: string];
  "dom-ready": [];
  "load-finished": [];
  "load-failed": [LoadError];
  /** Follows every `load-started`, whatever the result is. */
  "load-stopped": [];
  "title-changed": [title: string];
  "zoom-changed": [factor: number];
  console: [ConsoleMessage];
  focus: [];
  blur: [];
  /** An input of the person, which is reported afterwards: see `interceptKeys` and `setInputBlocked`. */
  input: [KeyInput | MouseInput];
  /** The person has requested a context menu where the page has none. The browser's own menu is never shown. */
  "context-menu": [at: Point];
  "bridge-failed": [failure: { readonly scriptPath?: string; readonly error: string }];
  "renderer-gone": [RendererGone];
  unresponsive: [];
  responsive: [];
  destroyed: [];
}
