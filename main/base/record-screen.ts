import type { DesktopApp } from "@quorvel/desktop";
import { deferred, ended } from "../../shared/index.ts";
import {
  type CaptureKind,
  displayRequest,
  openCaptureView,
  PICKER_GONE_MS,
  type RequestingEditor,
} from "./capture-view.ts";
import { bridgePath, type Installation } from "./installation.ts";

interface Program {
  readonly app: DesktopApp;
  readonly installation: Pick<Installation, "buildFolder">;
}

/**
 * A part of the recording. The parts arrive in the order in which they were written, and a later one can correct an
 * earlier one.
 */
interface Piece {
  readonly bytes: Uint8Array;
  readonly position: number;
}

interface RecordedVideo {
  /** An MP4 file. */
  readonly bytes: Uint8Array;
  readonly natural: { readonly width: number; readonly height: number };
}

export interface ScreenRecording {
  /**
   * Resolves when the person stops the recording, here or in the browser's own bar, or when it has reached the maximum
   * length.
   */
  readonly video: Promise<RecordedVideo>;
  /** Whether most programs can play the video. Some browsers can't write such a format. */
  readonly playsElsewhere: boolean;
  stop(): Promise<void>;
}

/** Records a screen or window, without sound. Undefined if the person cancels or the system doesn't allow it. */
export async function recordScreen(
  { app, installation }: Program,
  editor: RequestingEditor,
  kinds: readonly CaptureKind[],
): Promise<ScreenRecording | undefined> {
  const script = { path: bridgePath(installation, "screen-recorder") };
  const page = await openCaptureView(app, editor, {
    script,
    channels: ["recorded-piece", "recording-ended", "recording-failed"],
  });
  const recorded = deferred<RecordedVideo>();
  const pieces: Piece[] = [];
  const subscriptions = [
    app.messages.on("recorded-piece", (sender, bytes, position) => {
      if (sender.page === page && bytes instanceof Uint8Array) pieces.push({ bytes, position: Number(position) });
    }),
    app.messages.on("recording-ended", (sender, width, height) => {
      const natural = { width: Number(width), height: Number(height) };
      if (sender.page === page) recorded.resolve({ bytes: joined(pieces), natural });
    }),
    app.messages.on("recording-failed", (sender, error) => sender.page === page && recorded.reject(error)),
  ];
  page.once("renderer-gone", () => page.close());
  page.once("destroyed", () => {
    for (const unsubscribe of subscriptions) unsubscribe();
    recorded.reject(new Error("录制时，窗口已关闭或重新载入。"));
  });
  try {
    const start = `screenRecorder.start(${displayRequest(kinds)}, ${PICKER_GONE_MS})`;
    const playsElsewhere = await page.evaluate(start, { userGesture: true });
    if (typeof playsElsewhere === "boolean") {
      void ended(recorded.promise).then(() => page.close());
      return { video: recorded.promise, playsElsewhere, stop: () => ended(page.evaluate("screenRecorder.stop()")) };
    }
  } catch (error) {
    page.close();
    throw error;
  }
  page.close();
  return undefined;
}

function joined(pieces: readonly Piece[]): Uint8Array {
  const whole = new Uint8Array(Math.max(0, ...pieces.map(({ bytes, position }) => position + bytes.length)));
  for (const { bytes, position } of pieces) whole.set(bytes, position);
  return whole;
}
