import { randomUUID } from "node:crypto";
import { compact } from "../../shared/index.ts";
import { sha256 } from "../sha256.ts";
import { DocumentLock } from "./document-lock.ts";
import { DocumentOwnershipError } from "./errors.ts";
import type { LockRecord } from "./lock-record.ts";

/** How the main process names itself in lock records. */
export const MAIN_PROCESS_SURFACE = "desktop-main";

const DEFAULT_HEARTBEAT_INTERVAL_MS = 5000;
const STALE_AFTER_HEARTBEATS = 6;

export interface DocumentOwner {
  readonly processId: number;
  readonly surface: string;
  readonly actorId?: string;
}

/** Proof that this process holds the lock of one document. */
export interface OwnershipLease {
  readonly key: string;
  readonly token: string;
}

/** Lets one process at a time edit a file. */
export interface DocumentOwnershipGuard {
  /** Locks a document. This fails if it is already locked, even by the same process. */
  acquire(canonicalKey: string, owner: DocumentOwner): Promise<OwnershipLease>;
  release(lease: OwnershipLease): Promise<void>;
  /** Moves the lock to a new file: releases `source` and returns `target`. */
  commitRekey(source: OwnershipLease, target: OwnershipLease): Promise<OwnershipLease>;
  /** Releases all locks that are still held. */
  dispose(): Promise<void>;
}

interface HeldLease {
  readonly lease: OwnershipLease;
  readonly lock: DocumentLock;
  readonly stopHeartbeat: () => Promise<void>;
}

/**
 * Uses lock files. Their owner updates them regularly, and others take over a lock whose owner has died or stopped
 * doing so.
 */
export class OsDocumentOwnershipGuard implements DocumentOwnershipGuard {
  readonly #lockDirectory: string;
  readonly #heartbeatIntervalMs: number;
  readonly #heldByToken = new Map<string, HeldLease>();

  constructor(options: { lockDirectory: string; heartbeatIntervalMs?: number }) {
    this.#lockDirectory = options.lockDirectory;
    this.#heartbeatIntervalMs = options.heartbeatIntervalMs ?? DEFAULT_HEARTBEAT_INTERVAL_MS;
  }

  async acquire(canonicalKey: string, { processId, surface, actorId }: DocumentOwner): Promise<OwnershipLease> {
    const lease = { key: sha256(canonicalKey), token: randomUUID() };
    const now = new Date().toISOString();
    const record = compact<LockRecord>({
      schemaVersion: 2,
      ...lease,
      canonicalPath: canonicalKey,
      processId,
      surface,
      actorId,
      acquiredAt: now,
      heartbeatAt: now,
    });
    const lock = new DocumentLock(this.#lockDirectory, record, STALE_AFTER_HEARTBEATS * this.#heartbeatIntervalMs);
    await lock.take();
    this.#heldByToken.set(lease.token, { lease, lock, stopHeartbeat: startHeartbeat(lock, this.#heartbeatIntervalMs) });
    return lease;
  }

  async release(lease: OwnershipLease): Promise<void> {
    const held = this.#held(lease, "document");
    this.#heldByToken.delete(lease.token);
    await held.stopHeartbeat();
    await held.lock.remove();
  }

  async commitRekey(source: OwnershipLease, target: OwnershipLease): Promise<OwnershipLease> {
    this.#held(target, "target");
    await this.release(source);
    return target;
  }

  async dispose(): Promise<void> {
    // Iterates over the map itself, so that leases which are released meanwhile are skipped.
    for (const { lease } of this.#heldByToken.values()) await this.release(lease);
  }

  #held(lease: OwnershipLease, role: "document" | "target"): HeldLease {
    const held = this.#heldByToken.get(lease.token);
    if (held && held.lease.key === lease.key) return held;
    const message = `The ${role} ownership lease is not held by this guard`;
    throw new DocumentOwnershipError("DOCUMENT_OWNERSHIP_LEASE_INVALID", message);
  }
}

/**
 * Starts updating the lock file. The returned function waits for a running update, which could otherwise restore a lock
 * file that was just removed.
 */
function startHeartbeat(lock: DocumentLock, intervalMs: number): () => Promise<void> {
  let beat: Promise<void> | undefined;
  const settle = () => {
    beat = undefined;
  };
  const timer = setInterval(() => {
    beat ??= lock.heartbeat().then(settle, settle);
  }, intervalMs).unref();
  return async () => {
    clearInterval(timer);
    await beat;
  };
}
