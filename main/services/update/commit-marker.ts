/** The executor's permission to install. It waits for this file, and installs nothing without it. */
import { randomBytes, randomUUID } from "node:crypto";
import { open, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import { ended } from "../../../shared/index.ts";

export interface UpdateCommitment {
  readonly effectId: string;
  /** Tells the marker that we write from one that somebody else has put there. */
  readonly nonce: string;
  readonly markerPath: string;
}

export function createCommitment(scriptPath: string): UpdateCommitment {
  const effectId = randomUUID();
  const markerPath = join(dirname(scriptPath), `commit-${effectId}.json`);
  return { effectId, nonce: randomBytes(32).toString("base64url"), markerPath };
}

/** The marker appears whole or not at all. */
export async function publishCommitMarker({ markerPath, effectId, nonce }: UpdateCommitment): Promise<void> {
  const written = `${markerPath}.${process.pid}.tmp`;
  // An attempt that was cut off may have left one, with rights that we didn't choose.
  await rm(written, { force: true });
  const file = await open(written, "wx", 0o600);
  try {
    await file.writeFile(JSON.stringify({ schemaVersion: 1, effectId, nonce, parentPid: process.pid }));
    await ended(file.sync());
  } finally {
    await file.close();
  }
  await rename(written, markerPath);
  if (process.platform !== "win32") await flushFolder(dirname(markerPath));
}

async function flushFolder(path: string): Promise<void> {
  const folder = await open(path);
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}
