/**
 * The browser only lets the person choose a screen or window in a page with the permission to capture. A page keeps its
 * permissions for as long as it is loaded, so the editor never gets this one. Instead, an empty view gets it for a
 * single picture or video.
 */
import type { DesktopApp, DesktopPage, DesktopWindow, PageOptions } from "@quorvel/desktop";

const CAPTURE_SCHEME = "quorvel-capture";
/** The recorder's timers run in workers, since the browser slows down those of hidden pages. */
const HEADERS = { "Content-Type": "text/html", "Content-Security-Policy": "default-src 'none'; worker-src blob:" };

/** How long to wait after the choice, since the browser's picker is still fading out in the first frames. */
export const PICKER_GONE_MS = 400;

/** The editor that wants a picture or video of the screen. */
export interface RequestingEditor {
  readonly page: DesktopPage;
  readonly window: DesktopWindow;
}

export type CaptureKind = "screen" | "window";

/** Opens the view. It closes together with the page that has requested it, unless the caller closes it before. */
export async function openCaptureView(
  app: DesktopApp,
  editor: RequestingEditor,
  bridge?: PageOptions["bridge"],
): Promise<DesktopPage> {
  const session = app.session(CAPTURE_SCHEME);
  session.setPermissionHandler((permission) => permission === "display-capture");
  session.handleScheme(CAPTURE_SCHEME, () => new Response("<!DOCTYPE html>", { headers: HEADERS }));
  const { page } = editor.window.createView({ session, ...(bridge && { bridge }) });
  page.once(
    "destroyed",
    editor.page.on("destroyed", () => page.close()),
  );
  try {
    await page.load(`${CAPTURE_SCHEME}://lumaro/`);
    return page;
  } catch (error) {
    page.close();
    throw error;
  }
}

/** A script with which the view requests a capture from the browser. */
export function displayRequest(kinds: readonly CaptureKind[]): string {
  const offersScreens = kinds.includes("screen");
  return JSON.stringify({
    audio: false,
    video: { displaySurface: offersScreens ? "monitor" : "window" },
    monitorTypeSurfaces: offersScreens ? "include" : "exclude",
  });
}
