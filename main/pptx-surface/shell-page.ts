/** Surfaces lie over one document of the conversation page. They are hidden when it goes, until the next is there. */
import type { Unsubscribe } from "@quorvel/desktop";
import { MAIN_HOST, type Shell } from "./state.ts";

export function allowsFrameUrl({ frontendUrl }: Pick<Shell, "frontendUrl">, url: string): boolean {
  return URL.canParse(url) && new URL(url).origin === new URL(frontendUrl()).origin;
}

export function isSuspended({ manager }: Shell): boolean {
  return manager.snapshotForHost(MAIN_HOST).suspended;
}

/** False while the window shows another page than the conversation. */
function restorePptxShellHost(shell: Shell, samePage: boolean): boolean {
  const { window, fontScale, manager } = shell;
  if (window.isDestroyed || window.page.isCrashed || !allowsFrameUrl(shell, window.page.url)) return false;
  if (!isAtFontScale(shell)) window.page.setZoomFactor(fontScale.getFontScale());
  if (isSuspended(shell)) manager.restoreHost(MAIN_HOST, { samePage });
  return true;
}

export function followShellPage(shell: Shell): Unsubscribe[] {
  const { page } = shell.window;
  const suspend = () => isSuspended(shell) || shell.manager.suspendHost(MAIN_HOST);
  const restore = (samePage = false) => restorePptxShellHost(shell, samePage) && shell.onRestored();
  return [
    page.on("load-started", suspend),
    page.on("renderer-gone", suspend),
    page.on("dom-ready", () => restore()),
    // A load that is given up leaves the old document in place.
    page.on("load-stopped", () => restore()),
    page.on("zoom-changed", () => {
      if (isAtFontScale(shell)) return;
      suspend();
      restore(true);
    }),
  ];
}

function isAtFontScale({ window, fontScale }: Shell): boolean {
  return Math.abs(window.page.zoomFactor - fontScale.getFontScale()) < 0.001;
}
