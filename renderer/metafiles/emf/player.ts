import type { Bitmap } from "../../../pptx-runtime/paint/index.ts";
import { readIfComplete } from "../../../shared/index.ts";
import { createDevice, type Device } from "../gdi/device.ts";
import { chain, scaling, translation } from "../matrix.ts";
import { createPlusPlayer, playPlusComment } from "../plus/player.ts";
import type { Reader, Steps } from "../reader.ts";
import { createMetafileCanvas, type Job, mayPlayOn } from "../target.ts";
import { BITMAP_STEPS } from "./bitmap-records.ts";
import { CSS_PX_PER_MM, parseEmfHeader } from "./header.ts";
import { OBJECT_STEPS } from "./object-records.ts";
import { EMR } from "./record-types.ts";
import { SHAPE_STEPS } from "./shape-records.ts";
import { CLIP_STEPS, STATE_STEPS } from "./state-records.ts";
import { TEXT_STEPS } from "./text-records.ts";

const RECORD_HEAD = 8;

const SETTING_STEPS: Steps<Device> = { ...STATE_STEPS, ...CLIP_STEPS, ...OBJECT_STEPS };
const ALL_STEPS: Steps<Device> = { ...SETTING_STEPS, ...SHAPE_STEPS, ...TEXT_STEPS, ...BITMAP_STEPS };

export async function playEmf(job: Job, file: Reader): Promise<Bitmap | null> {
  const header = parseEmfHeader(file);
  if (!header) return null;
  const { frame, pixelsPerMm } = header;
  const [w, h] = [(frame.w / pixelsPerMm[0]) * CSS_PX_PER_MM, (frame.h / pixelsPerMm[1]) * CSS_PX_PER_MM];
  const target = createMetafileCanvas(job, w, h);
  if (!target) return null;
  const { canvas } = target;
  const toCanvas = chain(translation(-frame.x, -frame.y), scaling(canvas.width / frame.w, canvas.height / frame.h));
  const device = createDevice(target, toCanvas, pixelsPerMm);
  const plus = createPlusPlayer(target, toCanvas);

  while (file.left >= RECORD_HEAD && mayPlayOn(target)) {
    const [type = 0, size = 0] = file.at(file.offset).list("u32", 2);
    if (type === EMR.EOF || size < RECORD_HEAD || size > file.left) break;
    // Offsets within a record are measured from its start, so the reader includes the record's head.
    const record = file.part(size).skip(RECORD_HEAD);
    const steps = plus.hasTheCanvas ? SETTING_STEPS : ALL_STEPS;
    const pending = readIfComplete(() =>
      type === EMR.COMMENT ? playPlusComment(plus, record) : steps[type]?.(device, record),
    );
    if (pending instanceof Promise) await pending;
  }
  return canvas;
}
