/** Writes an upload's records to files. None of its data is kept in memory. */
import { createHash } from "node:crypto";
import { open } from "node:fs/promises";
import { join } from "node:path";
import type { BridgePort } from "@quorvel/desktop";
import {
  type IngressAnswer,
  type IngressKind,
  MAX_CHUNK_BYTES,
  MAX_JOB_BYTES,
  MAX_RESOURCE_BYTES,
} from "../../../../pptx-runtime/contract/index.ts";
import { errorMessage, isRecord, MIB } from "../../../../shared/index.ts";
import { isCountUpTo } from "./admission.ts";
import { inTurn, type ResourceIngressJob } from "./jobs.ts";

const MAX_UNACKED_CHUNKS = 4;

const MAX_BYTES_BY_KIND: Record<IngressKind, number> = {
  "export-images": MAX_RESOURCE_BYTES,
  "export-pdf": MAX_JOB_BYTES,
  print: MAX_RESOURCE_BYTES,
  image: MAX_RESOURCE_BYTES,
  media: MAX_JOB_BYTES,
  model3d: 256 * MIB,
  "display-capture": MAX_JOB_BYTES,
};

type Fields = Record<string, unknown>;

export function receive(job: ResourceIngressJob, port: BridgePort, abort: (code: string) => void): void {
  let pendingChunks = 0;
  /** A step that fails aborts the job at once. The steps after it then do nothing. */
  const queue = (step: () => Promise<void>) =>
    void inTurn(job, async () => {
      if (job.state === "receiving")
        await step().catch((error) => abort(errorMessage(error) || "RESOURCE_STREAM_FAILED"));
    });

  const stopListening = port.onMessage((record) => {
    const isChunk = isRecord(record) && record.type === "chunk";
    if (isChunk && ++pendingChunks > MAX_UNACKED_CHUNKS) {
      stopListening();
      return queue(async () => abort("RESOURCE_STREAM_BACKPRESSURE_VIOLATION"));
    }
    queue(async () => {
      const answer = await handle(job, isRecord(record) ? record : {});
      if (isChunk) pendingChunks -= 1;
      port.postMessage(answer);
      if (answer.type === "complete") port.close();
    });
  });
  port.onClose(() => queue(async () => abort("RESOURCE_STREAM_PORT_CLOSED")));
  const limits = { maxChunkBytes: MAX_CHUNK_BYTES, maxUnackedChunks: MAX_UNACKED_CHUNKS };
  port.postMessage({ type: "ready", token: job.token, ...limits } satisfies IngressAnswer);
}

/** Stores data of the main process itself as an upload. */
export async function spool(job: ResourceIngressJob, bytes: Uint8Array): Promise<void> {
  await startResource(job, { index: 0, byteLength: bytes.length });
  for (let sequence = 0; sequence * MAX_CHUNK_BYTES < bytes.length; sequence++) {
    const chunk = bytes.subarray(sequence * MAX_CHUNK_BYTES, (sequence + 1) * MAX_CHUNK_BYTES);
    await writeChunk(job, { index: 0, sequence, bytes: chunk });
  }
  await endResource(job, { index: 0, sha256: job.active?.digest.copy().digest("hex") });
}

async function handle(job: ResourceIngressJob, record: Fields): Promise<IngressAnswer> {
  if (record.type === "resource-start") return startResource(job, record);
  if (record.type === "chunk") return writeChunk(job, record);
  if (record.type === "resource-end") return endResource(job, record);
  if (record.type === "complete") return complete(job);
  throw new Error(record.type === "abort" ? "RESOURCE_STREAM_ABORTED" : "RESOURCE_STREAM_MESSAGE_INVALID");
}

async function startResource(job: ResourceIngressJob, { index: asked, byteLength }: Fields): Promise<IngressAnswer> {
  const index = job.resources.length;
  if (job.active || asked !== index || !isCountUpTo(byteLength, MAX_BYTES_BY_KIND[job.manifest.kind])) {
    throw new Error("RESOURCE_STREAM_RESOURCE_INVALID");
  }
  const path = join(job.directory, `${String(index).padStart(4, "0")}.bin`);
  const file = await open(path, "wx", 0o600);
  const digest = createHash("sha256");
  job.active = { path, file, digest, declaredBytes: byteLength, writtenBytes: 0, nextSequence: 0 };
  return { type: "resource-ready", index };
}

async function writeChunk(job: ResourceIngressJob, record: Fields): Promise<IngressAnswer> {
  const { active, manifest } = job;
  const index = job.resources.length;
  const bytes = record.bytes instanceof ArrayBuffer ? new Uint8Array(record.bytes) : record.bytes;
  const isNext = active && record.index === index && record.sequence === active.nextSequence;
  if (!isNext || !(bytes instanceof Uint8Array)) throw new Error("RESOURCE_STREAM_CHUNK_INVALID");
  const room = Math.min(active.declaredBytes - active.writtenBytes, manifest.declaredBytes - job.totalWritten);
  if (!isCountUpTo(bytes.length, Math.min(room, MAX_CHUNK_BYTES))) throw new Error("RESOURCE_STREAM_CHUNK_INVALID");

  await active.file.writeFile(bytes);
  active.digest.update(bytes);
  active.writtenBytes += bytes.length;
  job.totalWritten += bytes.length;
  return { type: "ack", index, sequence: active.nextSequence++ };
}

async function endResource(job: ResourceIngressJob, record: Fields): Promise<IngressAnswer> {
  const { active } = job;
  const index = job.resources.length;
  if (!active || record.index !== index || active.writtenBytes < active.declaredBytes) {
    throw new Error("RESOURCE_STREAM_RESOURCE_INCOMPLETE");
  }
  await active.file.sync();
  await active.file.close();
  delete job.active;
  const hash = active.digest.digest("hex");
  if (record.sha256 !== hash) throw new Error("RESOURCE_STREAM_HASH_MISMATCH");
  job.resources.push({ path: active.path, size: active.writtenBytes, hash });
  return { type: "resource-complete", index, hash };
}

function complete(job: ResourceIngressJob): IngressAnswer {
  const { active, resources, manifest, totalWritten, token } = job;
  if (active || resources.length !== manifest.resourceCount || totalWritten !== manifest.declaredBytes) {
    throw new Error("RESOURCE_STREAM_JOB_INCOMPLETE");
  }
  job.state = "ready";
  return { type: "complete", token, hashes: resources.map(({ hash }) => hash) };
}
