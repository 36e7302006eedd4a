/** A still of a screen or window, which the person chooses in the browser's own picker. */
import { defineMessages } from "../../ui-kit/index.ts";
import { type EditorCommand, ON_SLIDE, reportFailure, runtime, setStatus } from "../editor/index.ts";
import { insertPicture } from "./insert-picture.ts";

const t = defineMessages({
  screenshot: ["屏幕截图", "Screenshot"],
  description: ["截取一个屏幕或窗口，插入到幻灯片中", "Put a picture of a screen or a window on the slide"],
  notGranted: [
    "无法开始截图。请先单击此窗口，再试一次。",
    "The capture could not start. Click this window and try again.",
  ],
  cancelled: [
    "未截图：已取消，或系统未允许录制屏幕",
    "Nothing captured: cancelled, or the system does not allow screen recording",
  ],
});

export const captureScreen: EditorCommand = {
  id: "pictures.capture",
  label: t.screenshot,
  description: t.description,
  icon: "camera",
  ...ON_SLIDE,
  async run() {
    const granted = await runtime.requestDisplayCaptureGrant(["screen", "window"]);
    if (!granted) return reportFailure(t.notGranted());
    const still = await runtime.captureDisplay(granted.grant);
    return still ? insertPicture(still) : setStatus(t.cancelled());
  },
};
