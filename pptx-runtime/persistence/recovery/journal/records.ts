import { isSha256 } from "../../../../machine/index.ts";
import { isOneOf, isRecord } from "../../../../shared/index.ts";

/**
 * The kinds of records. "txn" and the compound kinds that don't end a compound are no longer written, but they are
 * still supported in existing journals.
 */
const RECOVERY_RECORD_KINDS = [
  "checkpoint",
  "txn",
  "reset",
  "save-intent",
  "save-prepared",
  "save-committed",
  "save-recovered-commit",
  "save-aborted",
  "path-rekey-pending",
  "path-rekey-committed",
  "path-rekey-aborted",
  "clean-close",
  "compound-began",
  "compound-mutation",
  "compound-terminal-decision",
  "compound-committed",
  "compound-cancelled",
] as const;

export type RecoveryRecordKind = (typeof RECOVERY_RECORD_KINDS)[number];

export const RECORD_VERSIONS = { kindVersion: 1, payloadVersion: 1 } as const;

/**
 * A record as read from a journal. Only its kind and position are validated, so all other fields have to be checked
 * before they are used.
 */
export interface RecoveryRecord {
  readonly kind: string;
  readonly journalSequence: number;
  readonly [member: string]: unknown;
}

/** A record to append. The store adds the versions, and the sequence number if there is none. */
export interface NewRecoveryRecord {
  readonly kind: RecoveryRecordKind;
  readonly journalSequence?: number;
  readonly [member: string]: unknown;
}

export interface BlobReference {
  readonly hash: string;
  readonly size?: number;
}

export function isRecoveryRecordKind(kind: unknown): kind is RecoveryRecordKind {
  return isOneOf(kind, RECOVERY_RECORD_KINDS);
}

export function isWholeNumber(value: unknown): value is number {
  return typeof value === "number" && Number.isSafeInteger(value) && value >= 0;
}

export function isText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

/** The entries in a record's `blobs`, which aren't validated. */
export function blobEntries({ blobs }: RecoveryRecord): Record<string, unknown>[] {
  return Array.isArray(blobs) ? blobs.filter(isRecord) : [];
}

export function referencedBlobs(record: RecoveryRecord): BlobReference[] {
  return blobEntries(record).flatMap(({ hash, size }) => {
    if (!isSha256(hash)) return [];
    return typeof size === "number" ? { hash, size } : { hash };
  });
}

/** The hash of the blob with the whole presentation in the state of the record. */
export function checkpointOf(record: RecoveryRecord): string | undefined {
  for (const { role, hash } of blobEntries(record)) {
    if (role === "checkpoint" && typeof hash === "string") return hash;
  }
  return undefined;
}

export function isDiscard({ kind, reason }: RecoveryRecord): boolean {
  return kind === "reset" && reason === "discard";
}

export function isSaveCommit({ kind }: RecoveryRecord): boolean {
  return kind === "save-committed" || kind === "save-recovered-commit";
}
