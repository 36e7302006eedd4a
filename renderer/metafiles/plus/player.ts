import { readIfComplete, sumOf } from "../../../shared/index.ts";
import { IDENTITY, type Matrix } from "../matrix.ts";
import { Reader } from "../reader.ts";
import { mayPlayOn, type Target } from "../target.ts";
import { DRAWING_STEPS } from "./drawing-records.ts";
import type { Graphics, PlusSteps } from "./graphics.ts";
import { parseEmfPlusObject } from "./objects.ts";
import { PLUS } from "./record-types.ts";
import { STATE_STEPS } from "./state-records.ts";
import { TEXT_STEPS } from "./text-records.ts";

const SIGNATURE = 0x2b464d45;
const RECORD_HEAD = 12;
const CONTINUED = 0x8000;

const STEPS: PlusSteps = { ...STATE_STEPS, ...DRAWING_STEPS, ...TEXT_STEPS, [PLUS.Object]: defineObject };

export function createPlusPlayer(target: Target, deviceToCanvas: Matrix): Graphics {
  const state = { world: IDENTITY, pageScale: 1, clip: undefined, outer: deviceToCanvas, outerClip: undefined };
  return { target, state, objects: new Map(), saved: new Map(), dpi: 96, hasTheCanvas: false, pieces: [] };
}

/** Plays the EMF+ records in a comment of an EMF file. Other comments are ignored. */
export function playPlusComment(graphics: Graphics, comment: Reader): Promise<void> | undefined {
  const records = comment.part(Math.min(comment.u32(), comment.left));
  return records.u32() === SIGNATURE ? playRecords(graphics, records) : undefined;
}

async function playRecords(graphics: Graphics, records: Reader): Promise<void> {
  while (records.left >= RECORD_HEAD && mayPlayOn(graphics.target)) {
    const [type, flags, size] = [records.u16(), records.u16(), records.u32() - RECORD_HEAD];
    if (size < 0 || size > records.skip(4).left) return;
    const data = records.part(size);
    if (type === PLUS.Header) graphics.dpi = readIfComplete(() => data.skip(8).u32()) || graphics.dpi;
    // After this record, the classic records are also drawn until the next EMF+ record.
    graphics.hasTheCanvas = type !== PLUS.GetDC;
    const pending = readIfComplete(() => STEPS[type]?.(graphics, data, flags));
    if (pending instanceof Promise) await pending;
  }
}

function defineObject(graphics: Graphics, data: Reader, flags: number): void {
  const total = flags & CONTINUED ? data.u32() : 0;
  graphics.pieces.push(data.take(data.left));
  const size = sumOf(graphics.pieces.map((piece) => piece.length));
  if (size < total) return;
  const whole = new Uint8Array(size);
  let offset = 0;
  for (const piece of graphics.pieces.splice(0)) {
    whole.set(piece, offset);
    offset += piece.length;
  }
  const object = parseEmfPlusObject(graphics.target.job, (flags >> 8) & 0x7f, new Reader(whole));
  if (object) graphics.objects.set(flags & 0xff, object);
}
