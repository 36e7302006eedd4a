/** Shows notifications outside the page, through the desktop or else through the browser. */
import { ended } from "../../../shared/index.ts";
import { navigateTo, threadPath } from "../base/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { recordSocketDiagnostic } from "../diagnostics/index.ts";

export interface Notice {
  readonly title: string;
  readonly body: string;
  readonly type?: "info" | "success" | "error";
  /** The thread that opens on a click. */
  readonly threadId?: string;
  /**
   * What opens on a click instead of a thread: the suggestions for skills, or the changes of one. Only the desktop
   * supports this.
   */
  readonly action?: "evolution-suggestions" | "evolution-changelog";
  readonly skillName?: string;
}

/**
 * Shows a notification through the desktop. Unless it is forced, the desktop suppresses it while its window has the
 * focus.
 */
export function requestDesktopNotice({ type = "info", ...notice }: Notice, force = false): boolean {
  if (!isDesktopApp()) return false;
  const request = { ...notice, type, ...(force && { force }) };
  void ended(invokeDesktopChannel("notification.show", request));
  return true;
}

export function browserPermission(): NotificationPermission | "unsupported" {
  return "Notification" in window ? Notification.permission : "unsupported";
}

export function showBrowserNotice({ title, body, threadId }: Notice): Notification | undefined {
  if (browserPermission() !== "granted") return undefined;
  const shown = new Notification(title, { body });
  shown.addEventListener("click", () => {
    window.focus();
    if (threadId) navigateTo(threadPath(threadId));
  });
  return shown;
}

/** Notifies the person, unless they see the same thing on screen already. */
export function notifyUser(notice: Notice, isShown = false): void {
  const { threadId } = notice;
  function record(action: string) {
    const { visibilityState: visibility, hidden } = document;
    const reason = JSON.stringify({
      visibility,
      hidden,
      focused: document.hasFocus(),
      permission: browserPermission(),
    });
    recordSocketDiagnostic({ event: "done", threadId, action, reason });
  }
  if (isShown && !document.hidden) {
    record("notification_suppressed_foreground");
  } else if (requestDesktopNotice(notice, true)) {
    record("notification_requested_desktop");
  } else {
    record("notification_requested_browser");
    const shown = showBrowserNotice(notice);
    if (!shown) record("notification_unavailable_browser");
    shown?.addEventListener("show", () => record("notification_shown_browser"));
    shown?.addEventListener("error", () => record("notification_failed_browser"));
  }
}
