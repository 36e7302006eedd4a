/** A still of a screen or window, which the person chooses in the browser's own picker. */
import { defineMessages } from "../../ui-kit/index.ts";
import { drawable, type PictureSource, pictureOfCanvas } from "../drawing/index.ts";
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

/** The picker is still fading from the first frames. */
const PICKER_GONE_MS = 300;

async function stillOf(stream: MediaStream): Promise<PictureSource> {
  const video = Object.assign(document.createElement("video"), { srcObject: stream, muted: true });
  try {
    await video.play();
    await new Promise((resolve) => setTimeout(resolve, PICKER_GONE_MS));
    const canvas = Object.assign(document.createElement("canvas"), {
      width: video.videoWidth,
      height: video.videoHeight,
    });
    drawable(canvas.getContext("2d")).drawImage(video, 0, 0);
    return pictureOfCanvas(canvas);
  } finally {
    for (const track of stream.getTracks()) track.stop();
  }
}

async function chosenDisplay(): Promise<MediaStream | undefined> {
  try {
    return await navigator.mediaDevices.getDisplayMedia({ video: true, audio: false });
  } catch (error) {
    if (error instanceof DOMException && error.name === "NotAllowedError") return undefined;
    throw error;
  }
}

export const captureScreen: EditorCommand = {
  id: "pictures.capture",
  label: t.screenshot,
  description: t.description,
  icon: "camera",
  ...ON_SLIDE,
  async run() {
    if (!(await runtime.requestDisplayCaptureGrant(["screen", "window"]))) return reportFailure(t.notGranted());
    const stream = await chosenDisplay();
    return stream ? insertPicture(await stillOf(stream)) : setStatus(t.cancelled());
  },
};
