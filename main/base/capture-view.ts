/**
 * A page keeps a permission for as long as it is loaded, so the editor never has the one to capture. An empty view has
 * it, for one picture or video of what the user chooses in the browser's own picker.
 */
import type { DesktopApp, DesktopPage, DesktopWindow, PageOptions } from "@quorvel/desktop";

const CAPTURE_SCHEME = "quorvel-capture";
/** Workers keep the time for a recorder, since the browser slows the clocks of hidden pages. */
const HEADERS = { "Content-Type": "text/html", "Content-Security-Policy": "default-src 'none'; worker-src blob:" };

/** The picker is still fading from the first frames. */
export const PICKER_GONE_MS = 400;

export interface Asking {
  readonly page: DesktopPage;
  readonly window: DesktopWindow;
}

export type CaptureKind = "screen" | "window";

/** The view goes with the page that asks, if it isn't closed before. */
export async function openCaptureView(
  app: DesktopApp,
  editor: Asking,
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
