import type { Bitmap } from "../../../pptx-runtime/paint/index.ts";
import { readIfComplete } from "../../../shared/index.ts";
import { createDevice, type Device, MM_ANISOTROPIC } from "../gdi/device.ts";
import { IDENTITY } from "../matrix.ts";
import type { Reader, Steps } from "../reader.ts";
import { createMetafileCanvas, type Job, mayPlayOn } from "../target.ts";
import { DRAWING_STEPS } from "./drawing-records.ts";
import { parseWmfHeader, wmfRecords } from "./header.ts";
import { STATE_STEPS } from "./state-records.ts";

const CSS_PX_PER_INCH = 96;
const STEPS: Steps<Device> = { ...STATE_STEPS, ...DRAWING_STEPS };

export async function playWmf(job: Job, file: Reader): Promise<Bitmap | null> {
  const header = parseWmfHeader(file);
  if (!header) return null;
  const { x, y, w, h } = header.bounds;
  const unitPx = CSS_PX_PER_INCH / header.unitsPerInch;
  const target = createMetafileCanvas(job, w * unitPx, h * unitPx);
  if (!target) return null;
  const { canvas } = target;
  // The file sets the window, and the program that plays it sets the viewport. Here, that is the whole canvas.
  const device = createDevice(target, IDENTITY, [1, 1]);
  device.state = {
    ...device.state,
    mapMode: MM_ANISOTROPIC,
    windowOrg: [x, y],
    windowExt: [w, h],
    viewportExt: [canvas.width, canvas.height],
  };
  for (const [type, data] of wmfRecords(file.at(header.headerSize))) {
    if (!mayPlayOn(target)) break;
    const pending = readIfComplete(() => STEPS[type]?.(device, data));
    if (pending instanceof Promise) await pending;
  }
  return canvas;
}
