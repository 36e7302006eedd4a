/** A video of a screen or a window, which the person picks in the browser's own picker and stops here or there. */
import { create } from "zustand";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { Button, defineMessages, toast } from "../../ui-kit/index.ts";
import {
  api,
  type EditorCommand,
  editor,
  ON_SLIDE,
  reportFailure,
  runtime,
  setStatus,
  withIndexesIn,
} from "../editor/index.ts";
import styles from "./pictures.module.css";

const t = defineMessages({
  record: ["屏幕录制", "Screen Recording"],
  description: [
    "录制一个屏幕或窗口（不含声音，最长 10 分钟），插入到幻灯片中",
    "Put a video of a screen or a window on the slide: without sound, 10 minutes at most",
  ],
  recording: ["正在录制屏幕", "The screen is being recorded"],
  notGranted: [
    "无法开始录制。请先单击此窗口，再试一次。",
    "The recording could not start. Click this window and try again.",
  ],
  cancelled: [
    "未录制：已取消，或系统未允许录制屏幕",
    "Nothing recorded: cancelled, or the system does not allow screen recording",
  ],
  playsHere: [
    "此浏览器不能录制 H.264 视频。录制的视频在 PowerPoint 等程序中可能无法播放。",
    "This browser cannot record H.264 videos. PowerPoint and other programs may not play the recording.",
  ],
  stop: ["停止并插入", "Stop and insert"],
  notInserted: ["录制的视频未能插入", "The recording could not be inserted"],
  inserted: ["已插入屏幕录制", "The recording is on the slide"],
});

const useRecorder = create(() => ({ isRecording: false }));

export const recordScreen: EditorCommand = {
  id: "pictures.recordScreen",
  label: t.record,
  description: t.description,
  icon: "record",
  ...ON_SLIDE,
  async run() {
    if (useRecorder.getState().isRecording) return setStatus(t.recording());
    const { slides, current } = editor.getState();
    const granted = await runtime.requestDisplayCaptureGrant(["screen", "window"]);
    if (!granted) return reportFailure(t.notGranted());
    const started = await runtime.recordDisplay(granted.grant);
    if (!started) return setStatus(t.cancelled());
    if (!started.playsElsewhere) toast(t.playsHere());
    void insertOnceStopped(slides, current);
  },
};

/** Waits for the end of the recording without blocking saves and undos, as an edit would. */
async function insertOnceStopped(slides: readonly RenderSlide[], slideIndex: number): Promise<void> {
  useRecorder.setState({ isRecording: true });
  const answer = await withIndexesIn(slides, () => api.insertMedia(slideIndex, "recording")).catch(() => null);
  if (answer && "slide" in answer) setStatus(t.inserted());
  else reportFailure(t.notInserted());
  // After a failure, the recording may still be running.
  runtime.stopDisplayRecording();
  useRecorder.setState({ isRecording: false });
}

export function RecordingBar() {
  const { isRecording } = useRecorder();
  if (!isRecording) return null;
  return (
    <div className={styles.recording}>
      <span role="status">{t.recording()}</span>
      <Button onClick={() => runtime.stopDisplayRecording()}>{t.stop()}</Button>
    </div>
  );
}
