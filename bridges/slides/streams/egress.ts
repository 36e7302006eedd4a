/** Reads the whole deck from the main process, one read at a time. */
import { z } from "zod";
import {
  type DeckState,
  type EgressKind,
  MAX_CHUNK_BYTES,
  MAX_EGRESS_BYTES,
  type RenderSlide,
  SLIDES_CHANNELS,
} from "../../../pptx-runtime/contract/index.ts";
import { ended, isRecord, withDeadline } from "../../../shared/index.ts";
import { getRuntimeBootstrap } from "../link/bootstrap.ts";
import { dispatchInternalSend } from "../link/internal-calls.ts";
import type { Bridge } from "../link/state.ts";
import { openPort, PORT_TIMEOUT_MS, PortReader, sha256Of } from "./port-reader.ts";

const readyRecord = z.object({
  type: z.literal("ready"),
  kind: z.string(),
  token: z.string(),
  byteLength: z.int().min(1).max(MAX_EGRESS_BYTES),
  sha256: z.string(),
  revision: z.int().optional(),
  stateId: z.string().optional(),
});

/** For an editor, the main process first flushes unfinished input. */
export async function readRenderSlidesEgress(bridge: Bridge): Promise<RenderSlide[]> {
  const { role } = await getRuntimeBootstrap(bridge);
  if (role === "audience") return [...(await readFullState(bridge)).slides];
  return readSlidesEgress<RenderSlide[]>(bridge, "render-slides");
}

export function readFullState(bridge: Bridge): Promise<DeckState> {
  return readSlidesEgress<DeckState>(bridge, "full-state");
}

async function readSlidesEgress<Payload>(bridge: Bridge, kind: EgressKind): Promise<Payload> {
  await getRuntimeBootstrap(bridge);
  const { binding } = bridge;
  const assertSameBinding = () => check(bridge.binding === binding, "BINDING_CHANGED");
  const read = bridge.egressTail.then(async () => {
    assertSameBinding();
    const port =
      kind === "full-state"
        ? openPort(bridge, SLIDES_CHANNELS.resourceEgress, "fullSyncStream", { kind })
        : openPort(bridge, SLIDES_CHANNELS.resourceEgress, "openEgressPort", { kind });
    const reading = receive<Payload>(bridge, new PortReader(port, "RESOURCE_EGRESS"), kind);
    const payload = await withDeadline(reading, PORT_TIMEOUT_MS, () => {
      throw new Error("RESOURCE_EGRESS_TIMEOUT");
    }).finally(() => port.close());
    assertSameBinding();
    return bridge.line.withAddresses(payload);
  });
  bridge.egressTail = ended(read);
  return read;
}

async function receive<Payload>(bridge: Bridge, reader: PortReader, kind: EgressKind): Promise<Payload> {
  const ready = readyRecord.safeParse(await reader.next()).data;
  check(ready?.kind === kind, "MANIFEST_INVALID");
  const whole = new Uint8Array(ready.byteLength);
  let received = 0;
  for (let sequence = 0; ; sequence++) {
    const record = await reader.next();
    check(isRecord(record) && (record.type === "chunk" || record.type === "complete"), "MESSAGE_INVALID");
    if (record.type === "complete") {
      check(received === whole.length && record.sha256 === ready.sha256, "INCOMPLETE");
      break;
    }
    const { bytes } = record;
    const room = Math.min(MAX_CHUNK_BYTES, whole.length - received);
    check(bytes instanceof Uint8Array && record.sequence === sequence, "CHUNK_INVALID");
    check(bytes.length > 0 && bytes.length <= room, "CHUNK_INVALID");
    whole.set(bytes, received);
    received += bytes.length;
    dispatchInternalSend(bridge, "ackEgressChunk", { token: ready.token, sequence });
  }
  check((await sha256Of(whole)) === ready.sha256, "HASH_MISMATCH");

  const payload = JSON.parse(new TextDecoder().decode(whole));
  const isAnnounced = isRecord(payload) && payload.revision === ready.revision && payload.stateId === ready.stateId;
  check(kind === "full-state" ? isAnnounced : Array.isArray(payload), "PAYLOAD_INVALID");
  return payload;
}

function check(holds: boolean, code: string): asserts holds {
  if (!holds) throw new Error(`RESOURCE_EGRESS_${code}`);
}
