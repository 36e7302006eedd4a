import type { DesktopWindow } from "@quorvel/desktop";
import { errorMessage } from "../../shared/index.ts";
import { appendLog, type LogLevel } from "../base/index.ts";

/** Takes a picture of the main window, as a PNG. Null on any failure. */
export async function captureMainWindow(window: DesktopWindow | undefined): Promise<Buffer | null> {
  // The browser doesn't draw minimised windows, so the capture would wait until the window is restored.
  if (!window || window.state === "minimized") return failed("main window not available", "WARN");
  try {
    const png = Buffer.from(await window.page.capture());
    if (png.length === 0) return failed("captured image is empty", "WARN");
    const size = `${png.length} bytes, ${png.readUInt32BE(16)}x${png.readUInt32BE(20)}`;
    appendLog(`[diagnostic] captureMainWindow success: ${size}`, "INFO", "diagnostic");
    return png;
  } catch (error) {
    return failed(errorMessage(error), "ERROR");
  }
}

function failed(reason: string, level: LogLevel): null {
  appendLog(`[diagnostic] captureMainWindow failed: ${reason}`, level, "diagnostic");
  return null;
}
