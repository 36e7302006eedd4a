/** Checks whether there is enough space for another upload. Each error's message is its code. */
import { chmod, mkdir, statfs } from "node:fs/promises";
import {
  INGRESS_KINDS,
  type IngressKind,
  MAX_JOB_BYTES,
  type ResourceStreamManifest,
} from "../../../../pptx-runtime/contract/index.ts";
import { MIB, sumOf } from "../../../../shared/index.ts";
import type { ResourceIngressJob, ResourceStreamOwner } from "./jobs.ts";

const GIB = 1024 * MIB;
const MAX_VIEW_BYTES = 2 * GIB;
const MAX_WORKSPACE_BYTES = 4 * GIB;
const MAX_PROFILE_BYTES = 8 * GIB;
const MAX_RESOURCES = 1000;
const MAX_RECEIVING_PER_WORKSPACE = 2;
const DISK_RESERVE_BYTES = 5 * GIB;
/** The exports. They need the space twice, since the exported file is then written to the same disk. */
const EXPORTS: readonly IngressKind[] = ["export-images", "export-pdf", "print"];

export function isCountUpTo(value: unknown, max: number): value is number {
  return typeof value === "number" && Number.isSafeInteger(value) && value >= 1 && value <= max;
}

export function validManifest({ kind, resourceCount, declaredBytes }: ResourceStreamManifest): boolean {
  const isBounded = isCountUpTo(resourceCount, MAX_RESOURCES) && isCountUpTo(declaredBytes, MAX_JOB_BYTES);
  return isBounded && INGRESS_KINDS.includes(kind);
}

export function assertRoom(live: readonly ResourceIngressJob[], { owner, manifest, state }: ResourceIngressJob): void {
  const sharing = (key: keyof ResourceStreamOwner) => live.filter((job) => job.owner[key] === owner[key]);
  const receiving = (jobs: readonly ResourceIngressJob[]) => jobs.filter((job) => job.state === "receiving").length;
  const reserved = (jobs: readonly ResourceIngressJob[]) =>
    manifest.declaredBytes + sumOf(jobs.map((job) => job.manifest.declaredBytes));
  const [ofView, ofWorkspace] = [sharing("webContentsId"), sharing("workspaceId")];

  if (receiving(ofView) > 0) throw new Error("RESOURCE_STREAM_VIEW_BUSY");
  if (state === "receiving" && receiving(ofWorkspace) >= MAX_RECEIVING_PER_WORKSPACE) {
    throw new Error("RESOURCE_STREAM_WORKSPACE_BUSY");
  }
  if (reserved(ofView) > MAX_VIEW_BYTES) throw new Error("RESOURCE_STREAM_VIEW_QUOTA");
  if (reserved(ofWorkspace) > MAX_WORKSPACE_BYTES) throw new Error("RESOURCE_STREAM_WORKSPACE_QUOTA");
  if (reserved(live) > MAX_PROFILE_BYTES) throw new Error("RESOURCE_STREAM_PROFILE_QUOTA");
}

export interface Volume {
  readonly bavail: number;
  readonly blocks: number;
  readonly bsize: number;
}

export async function prepareDirectory(
  spoolRoot: string,
  { directory, manifest }: ResourceIngressJob,
  measureVolume: (path: string) => Promise<Volume> = statfs,
): Promise<void> {
  await mkdir(spoolRoot, { recursive: true });
  await chmod(spoolRoot, 0o700);
  const { bavail, blocks, bsize } = await measureVolume(spoolRoot);
  const isExport = EXPORTS.includes(manifest.kind);
  const reserve = isExport ? manifest.declaredBytes : Math.max(DISK_RESERVE_BYTES, Math.floor((blocks * bsize) / 10));
  const fits = manifest.declaredBytes <= bavail * bsize - reserve;
  if (!fits) throw new Error("RESOURCE_STREAM_DISK_RESERVATION_FAILED");
  await mkdir(directory, { mode: 0o700 });
}
