/**
 * Reads and writes the bytes of the journal: frames without gaps, each with a header and a record as UTF-8 JSON.
 * Integers are big-endian.
 *
 *     0 magic "QVPJ" | 4 schema | 6 reserved | 8 sequence | 16 payload length | 20 payload SHA-256 | 52 payload
 */

import { sha256 } from "../../../../machine/index.ts";
import { bufferView } from "../../../../ooxml/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { RecoveryStoreError } from "../../errors.ts";
import { isRecoveryRecordKind, RECORD_VERSIONS, type RecoveryRecord } from "./records.ts";

const JOURNAL_MAGIC = "QVPJ";
const JOURNAL_SCHEMA = 1;
const HEADER_BYTES = 52;
const MAX_RECORD_BYTES = 64 * 1024 * 1024;
const OFFSET = { schema: 4, sequence: 8, length: 16, digest: 20 };

type DamageKind =
  "partial-header" | "magic" | "schema" | "length" | "partial-payload" | "checksum" | "json" | "record" | "sequence";

interface JournalTailDamage {
  readonly kind: DamageKind;
  /** The offset of the first invalid frame. */
  readonly offset: number;
}

export interface JournalInspection {
  readonly records: readonly RecoveryRecord[];
  readonly validBytes: number;
  readonly tailDamage?: JournalTailDamage;
}

export function frameRecoveryRecord(record: RecoveryRecord): Uint8Array {
  const payload = Buffer.from(JSON.stringify(record));
  if (payload.length > MAX_RECORD_BYTES) {
    throw new RecoveryStoreError("RECOVERY_WRITE_FAILED", "The recovery record is too large");
  }
  const header = Buffer.alloc(HEADER_BYTES);
  header.write(JOURNAL_MAGIC, "latin1");
  header.writeUInt16BE(JOURNAL_SCHEMA, OFFSET.schema);
  header.writeBigUInt64BE(BigInt(record.journalSequence), OFFSET.sequence);
  header.writeUInt32BE(payload.length, OFFSET.length);
  header.write(sha256(payload), OFFSET.digest, "hex");
  return Buffer.concat([header, payload]);
}

export function encodeRecoveryJournal(records: readonly RecoveryRecord[]): Uint8Array {
  return Buffer.concat(records.map(frameRecoveryRecord));
}

/**
 * Reads the records up to the first damage. `requireRecordVersions` only allows the kinds and versions that are written
 * today.
 */
export function inspectRecoveryJournal(bytes: Uint8Array, { requireRecordVersions = false } = {}): JournalInspection {
  const journal = bufferView(bytes);
  const records: RecoveryRecord[] = [];
  let offset = 0;
  while (offset < journal.length) {
    const frame = readFrame(journal.subarray(offset));
    if (typeof frame === "string") return damaged(frame);
    const record = readRecord(frame, records.length + 1, requireRecordVersions);
    if (typeof record === "string") return damaged(record);
    records.push(record);
    offset += HEADER_BYTES + frame.payload.length;
  }
  return { records, validBytes: offset };

  function damaged(kind: DamageKind): JournalInspection {
    return { records, validBytes: offset, tailDamage: { kind, offset } };
  }
}

/**
 * Whether the damage is only an incomplete last frame, as after an interrupted append. Any other damage means that
 * complete data are wrong.
 */
export function isRepairableTailDamage({ kind }: JournalTailDamage): boolean {
  return kind === "partial-header" || kind === "partial-payload";
}

interface Frame {
  readonly sequence: number;
  readonly payload: Buffer;
}

function readFrame(bytes: Buffer): Frame | DamageKind {
  if (bytes.length < HEADER_BYTES) return "partial-header";
  if (bytes.toString("latin1", 0, OFFSET.schema) !== JOURNAL_MAGIC) return "magic";
  if (bytes.readUInt16BE(OFFSET.schema) !== JOURNAL_SCHEMA) return "schema";
  const sequence = Number(bytes.readBigUInt64BE(OFFSET.sequence));
  const length = bytes.readUInt32BE(OFFSET.length);
  if (!Number.isSafeInteger(sequence) || length > MAX_RECORD_BYTES) return "length";
  const payload = bytes.subarray(HEADER_BYTES, HEADER_BYTES + length);
  if (payload.length < length) return "partial-payload";
  if (sha256(payload) !== bytes.toString("hex", OFFSET.digest, HEADER_BYTES)) return "checksum";
  return { sequence, payload };
}

function readRecord({ sequence, payload }: Frame, expected: number, strict: boolean): RecoveryRecord | DamageKind {
  let record: unknown;
  try {
    record = JSON.parse(payload.toString());
  } catch {
    return "json";
  }
  if (!isRecord(record) || typeof record.kind !== "string" || (strict && !isCurrent(record))) return "record";
  if (record.journalSequence !== sequence || sequence !== expected) return "sequence";
  return { ...record, kind: record.kind, journalSequence: sequence };
}

function isCurrent({ kind, kindVersion, payloadVersion }: Record<string, unknown>): boolean {
  return (
    isRecoveryRecordKind(kind) &&
    kindVersion === RECORD_VERSIONS.kindVersion &&
    payloadVersion === RECORD_VERSIONS.payloadVersion
  );
}
