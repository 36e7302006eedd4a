/**
 * A page keeps a permission for as long as it is loaded, so the editor never has the one to capture. An empty view has
 * it, for one picture of what the user chooses in the browser's own picker.
 */
import type { DesktopApp, DesktopPage, DesktopWindow } from "@quorvel/desktop";

const CAPTURE_SCHEME = "quorvel-capture";
const HEADERS = { "Content-Type": "text/html", "Content-Security-Policy": "default-src 'none'" };

/** The picker is still fading from the first frames. */
const PICKER_GONE_MS = 400;

interface Asking {
  readonly page: DesktopPage;
  readonly window: DesktopWindow;
}

/** A PNG; nothing when the user cancels or the system allows no recording. */
export async function takeStill(app: DesktopApp, editor: Asking, kinds: readonly ("screen" | "window")[]) {
  const session = app.session(CAPTURE_SCHEME);
  session.setPermissionHandler((permission) => permission === "display-capture");
  session.handleScheme(CAPTURE_SCHEME, () => new Response("<!DOCTYPE html>", { headers: HEADERS }));
  const { page } = editor.window.createView({ session });
  const stopWatching = editor.page.on("destroyed", () => page.close());
  try {
    await page.load(`${CAPTURE_SCHEME}://lumaro/`);
    const base64 = await page.evaluate(stillScript(kinds), { userGesture: true });
    return typeof base64 === "string" ? Buffer.from(base64, "base64") : undefined;
  } finally {
    stopWatching();
    page.close();
  }
}

function stillScript(kinds: readonly ("screen" | "window")[]): string {
  const offersScreens = kinds.includes("screen");
  const request = {
    audio: false,
    video: { displaySurface: offersScreens ? "monitor" : "window" },
    monitorTypeSurfaces: offersScreens ? "include" : "exclude",
  };
  return `(async () => {
    const stream = await navigator.mediaDevices.getDisplayMedia(${JSON.stringify(request)}).catch((error) => {
      if (error.name !== "NotAllowedError") throw error;
    });
    if (!stream) return null;
    const [track] = stream.getVideoTracks();
    try {
      await new Promise((resolve) => setTimeout(resolve, ${PICKER_GONE_MS}));
      const frame = await new ImageCapture(track).grabFrame();
      const canvas = Object.assign(document.createElement("canvas"), { width: frame.width, height: frame.height });
      canvas.getContext("2d").drawImage(frame, 0, 0);
      return canvas.toDataURL("image/png").split(",")[1];
    } finally {
      track.stop();
    }
  })()`;
}
