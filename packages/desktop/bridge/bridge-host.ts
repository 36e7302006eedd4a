/** The interface of bridge scripts. */
import type { Unsubscribe } from "../base/events.ts";

/**
 * A page's bridge: a single classic script without imports that runs before the page, separated from the page's own
 * scripts.
 */
export interface BridgeDefinition {
  readonly script: { readonly path: string } | { readonly source: string };
  /**
   * Whether to run the script after the document was read, while the browser loads the page's modules. These can use
   * what the script provides, but code that runs earlier in the page can't.
   */
  readonly besideModules?: boolean;
  /** The channels on which the main process accepts requests, messages and ports from this page. */
  readonly channels: readonly string[];
  readonly startArguments?: readonly string[];
}

/** One end of a private two-way connection between a bridge script and the main process. */
export interface BridgePort {
  postMessage(message: unknown): void;
  /** Adds a listener. Messages that arrive before the first one are kept for it. */
  onMessage(listener: (message: unknown) => void): Unsubscribe;
  /** Called once, when either side closes the port or the page's document is gone. */
  onClose(listener: () => void): Unsubscribe;
  close(): void;
}

/** The global `desktopBridge` of a bridge script, which the page's own scripts can't use. */
export interface BridgeHost {
  /** "win32", "darwin" or "linux". */
  readonly platform: string;
  readonly startArguments: readonly string[];
  /**
   * Provides a frozen copy of `api` to the page as the global `name`. Data are copied. Functions, callbacks and
   * promises work between the two sides, and calls are synchronous.
   */
  expose(name: string, api: unknown): void;
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, listener: (...args: unknown[]) => void): Unsubscribe;
  openPort(channel: string, message?: unknown): BridgePort;
  /** The path of a dropped or selected file. Empty for anything else. */
  pathForFile(file: unknown): Promise<string>;
  /** Calls a listener when the view is shown or hidden. `document.visibilityState` only depends on the window. */
  onVisibilityChange(listener: (visible: boolean) => void): Unsubscribe;
}
