import type { DesktopApp } from "@quorvel/desktop";
import {
  type CaptureKind,
  displayRequest,
  openCaptureView,
  PICKER_GONE_MS,
  type RequestingEditor,
} from "./capture-view.ts";

/** Takes a picture of a screen or window, as a PNG. Undefined if the person cancels or the system doesn't allow it. */
export async function captureStill(app: DesktopApp, editor: RequestingEditor, kinds: readonly CaptureKind[]) {
  const page = await openCaptureView(app, editor);
  try {
    const base64 = await page.evaluate(stillScript(kinds), { userGesture: true });
    return typeof base64 === "string" ? Buffer.from(base64, "base64") : undefined;
  } finally {
    page.close();
  }
}

function stillScript(kinds: readonly CaptureKind[]): string {
  return `(async () => {
    const stream = await navigator.mediaDevices.getDisplayMedia(${displayRequest(kinds)}).catch((error) => {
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
