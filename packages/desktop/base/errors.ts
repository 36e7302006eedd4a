/** The errors that the platform throws. */

export type DesktopErrorCode =
  | "DESKTOP_BROWSER_NOT_FOUND"
  | "DESKTOP_BROWSER_FAILED"
  /** The browser's own policies, which a company can set, prevent programs from controlling it. */
  | "DESKTOP_BROWSER_FORBIDDEN"
  /** The same policies only allow some sites, and the program's own addresses are none of them. */
  | "DESKTOP_ADDRESS_BLOCKED"
  /** Scripts or cookies are also only allowed for some sites. No page of the program works without them. */
  | "DESKTOP_SCRIPTS_BLOCKED"
  | "DESKTOP_COOKIES_BLOCKED"
  | "DESKTOP_NO_DISPLAY"
  | "DESKTOP_INSTANCE_UNREACHABLE"
  | "DESKTOP_NOT_READY"
  | "DESKTOP_DESTROYED"
  | "DESKTOP_PAGE_UNAVAILABLE"
  | "DESKTOP_COMMAND_FAILED"
  | "DESKTOP_SCRIPT_FAILED"
  | "DESKTOP_TIMEOUT"
  | "DESKTOP_INVALID_ARGUMENT"
  | "DESKTOP_CHANNEL_TAKEN"
  | "DESKTOP_CHANNEL_REFUSED"
  | "DESKTOP_NO_HANDLER"
  | "DESKTOP_DECRYPTION_FAILED";

/** The errors of a browser that remain until a company changes its policies. */
export const BY_POLICY: readonly DesktopErrorCode[] = [
  "DESKTOP_BROWSER_FORBIDDEN",
  "DESKTOP_ADDRESS_BLOCKED",
  "DESKTOP_SCRIPTS_BLOCKED",
  "DESKTOP_COOKIES_BLOCKED",
];

export class DesktopError extends Error {
  override readonly name = "DesktopError";
  readonly code: DesktopErrorCode;

  constructor(code: DesktopErrorCode, message: string, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}

export function destroyedError(): DesktopError {
  return new DesktopError("DESKTOP_DESTROYED", "Object has been destroyed");
}

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Throws an error of the program as an uncaught one, without interrupting the platform's own code. */
export function throwUncaught(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}
