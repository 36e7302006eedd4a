import type { BigIntStats } from "node:fs";
import { open, stat } from "node:fs/promises";
import { retryWhileHeld } from "@quorvel/service-host/held-files";
import { DocumentSourceError } from "./errors.ts";

/** The fingerprint of one version of a file. The 64-bit numbers are decimal text, so that JSON keeps them exact. */
export interface DiskStamp {
  readonly volumeId: string;
  readonly fileId: string;
  readonly size: number;
  readonly mtimeNs: string;
  readonly ctimeNs: string;
}

export function volumeIdOf(status: BigIntStats): string {
  return `dev:${status.dev}`;
}

export function diskStamp(status: BigIntStats): DiskStamp {
  const size = Number(status.size);
  if (!Number.isSafeInteger(size)) {
    throw new DocumentSourceError("SOURCE_TOO_LARGE", "The source size is not safely representable");
  }
  return {
    volumeId: volumeIdOf(status),
    fileId: `${status.dev}:${status.ino}`,
    size,
    mtimeNs: String(status.mtimeNs),
    ctimeNs: String(status.ctimeNs),
  };
}

/**
 * On Windows, some versions of Node return different volume numbers for a path and for an open file. So the file is
 * opened first, unless another program has locked it.
 */
export async function statusAsOpen(path: string): Promise<BigIntStats> {
  const status = await stat(path, { bigint: true });
  if (!status.isFile() && !status.isDirectory()) return status;
  const file = await open(path, "r").catch(() => undefined);
  try {
    return (await file?.stat({ bigint: true })) ?? status;
  } finally {
    await file?.close();
  }
}

export async function captureDiskStamp(path: string): Promise<DiskStamp> {
  const file = await retryWhileHeld(() => open(path, "r"));
  try {
    return diskStamp(await file.stat({ bigint: true }));
  } finally {
    await file.close();
  }
}

export function sameStamp(left: DiskStamp, right: DiskStamp): boolean {
  return (
    left.volumeId === right.volumeId &&
    left.fileId === right.fileId &&
    left.size === right.size &&
    left.mtimeNs === right.mtimeNs &&
    left.ctimeNs === right.ctimeNs
  );
}

/** The tolerance for times, since some file systems only store every second one. */
const TIME_TOLERANCE_NS = 2_000_000_000n;

/** Whether the content of a file was changed. Copies and backups only change the other parts of its stamp. */
export function isRewritten(before: DiskStamp, after: DiskStamp): boolean {
  const later = BigInt(after.mtimeNs) - BigInt(before.mtimeNs);
  return before.size !== after.size || later > TIME_TOLERANCE_NS || later < -TIME_TOLERANCE_NS;
}
