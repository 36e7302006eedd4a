import { isPidAlive } from "@quorvel/service-host/processes";
import { isRecord, parsedJson } from "../../shared/index.ts";

/** The content of a lock file. */
export interface LockRecord {
  readonly schemaVersion: 2;
  readonly key: string;
  readonly token: string;
  readonly canonicalPath: string;
  readonly processId: number;
  readonly surface: string;
  readonly actorId?: string;
  readonly acquiredAt: string;
  readonly heartbeatAt: string;
}

type LockHolder = Pick<LockRecord, "token" | "processId" | "heartbeatAt">;

export function formatLockRecord(record: LockRecord): string {
  return `${JSON.stringify(record, null, 2)}\n`;
}

/** The fields that identify the owner of a lock. Undefined if the content lacks them. */
export function parseLockRecord(text: string): LockHolder | undefined {
  const record: unknown = parsedJson(text);
  if (!isRecord(record)) return undefined;
  const { token, processId, heartbeatAt } = record;
  const complete = typeof token === "string" && typeof processId === "number" && typeof heartbeatAt === "string";
  return complete ? { token, processId, heartbeatAt } : undefined;
}

export function lockIsStale(holder: LockHolder | undefined, staleAgeMs: number): boolean {
  if (!holder || !isPidAlive(holder.processId)) return true;
  const heartbeat = Date.parse(holder.heartbeatAt);
  return Number.isNaN(heartbeat) || Date.now() - heartbeat > staleAgeMs;
}
