/** Records what the person picks in the browser's own picker, without sound. */
import type { BridgeHost } from "@quorvel/desktop";
import {
  getFirstEncodableVideoCodec,
  MediaStreamVideoTrackSource,
  Mp4OutputFormat,
  Output,
  Quality,
  StreamTarget,
  type StreamTargetChunk,
  VideoSample,
} from "mediabunny";
import { deferred, MIB, pause } from "../../shared/index.ts";

declare const desktopBridge: BridgeHost;

const MAX_SIZE = { width: { max: 1920 }, height: { max: 1080 } };
const FRAME_RATE = 25;
/** The bit rate, with which the longest recording takes about 300 MB. */
const BITS_PER_SECOND = 4_000_000;
const MAX_DURATION_MS = 10 * 60_000;
const PIECE_BYTES = 2 * MIB;

const stopped = deferred<unknown>();

desktopBridge.expose("screenRecorder", {
  /**
   * Starts recording, and resolves with the first picture: true if other programs can also play the video. Resolves
   * with null if the person cancels or the system allows no recording.
   */
  async start(request: DisplayMediaStreamOptions, pickerGoneMs: number): Promise<boolean | null> {
    const stream = await navigator.mediaDevices.getDisplayMedia(request).catch((error) => {
      if (error.name !== "NotAllowedError") throw error;
    });
    const [track] = stream?.getVideoTracks() ?? [];
    if (!track) return null;
    await pause(pickerGoneMs);
    return record(track);
  },
  stop: () => stopped.resolve(undefined),
});

async function record(track: MediaStreamVideoTrack): Promise<boolean> {
  await track.applyConstraints(MAX_SIZE);
  // Everything plays H.264, but some builds of the browser can't write it.
  const codec = await getFirstEncodableVideoCodec(["avc", "vp9"]);
  if (!codec) throw new Error("This browser can't record videos");
  const firstPicture = deferred<VideoSample>();
  const source = new MediaStreamVideoTrackSource(
    track,
    {
      codec,
      quality: new Quality({ bitrate: BITS_PER_SECOND }),
      sizeChangeBehavior: "contain",
      transform: { process: withEvenSize },
      onEncodedSample: firstPicture.resolve,
    },
    // The browser sends no pictures while nothing moves on the screen.
    { frameRate: FRAME_RATE },
  );
  // The video is sent in pieces while it is recorded. At the end, people would have to wait for a long one.
  const pieces = new WritableStream<StreamTargetChunk>({
    write: ({ data, position }) => desktopBridge.send("recorded-piece", data, position),
  });
  const target = new StreamTarget(pieces, { chunked: true, chunkSize: PIECE_BYTES });
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target });
  output.addVideoTrack(source, { frameRate: FRAME_RATE });

  async function finish() {
    await Promise.race([stopped.promise, source.errorPromise]);
    await output.finalize();
    firstPicture.reject(new Error("There was no picture to record"));
    const { displayWidth, displayHeight } = await firstPicture.promise;
    desktopBridge.send("recording-ended", displayWidth, displayHeight);
  }
  track.addEventListener("ended", stopped.resolve);
  setTimeout(stopped.resolve, MAX_DURATION_MS);
  finish()
    .catch((error) => {
      firstPicture.reject(error);
      desktopBridge.send("recording-failed", error);
    })
    .finally(() => track.stop());
  await output.start();
  await firstPicture.promise;
  return codec === "avc";
}

/** Crops a picture to even sides, as H.264 requires. */
function withEvenSize(sample: VideoSample): VideoSample {
  const { codedWidth: width, codedHeight: height } = sample;
  if (width % 2 === 0 && height % 2 === 0) return sample;
  const frame = sample.toVideoFrame();
  const visibleRect = { x: 0, y: 0, width: width - (width % 2), height: height - (height % 2) };
  const even = new VideoFrame(frame, { visibleRect });
  frame.close();
  return new VideoSample(even);
}
