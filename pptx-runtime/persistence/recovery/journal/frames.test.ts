import { expect, it } from "vitest";
import { sha256 } from "../../../../machine/index.ts";
import {
  encodeRecoveryJournal,
  frameRecoveryRecord,
  inspectRecoveryJournal,
  isRepairableTailDamage,
} from "./frames.ts";

const record = (journalSequence: number) => ({ kind: "txn", kindVersion: 1, payloadVersion: 1, journalSequence });

/** Builds a record of the journal by hand. Fields of its header can be replaced by other hexadecimal digits. */
function frame(payload: unknown, fields: Record<string, string> = {}): Buffer {
  const text = typeof payload === "string" ? payload : JSON.stringify(payload);
  const length = text.length.toString(16).padStart(8, "0");
  const header = { magic: "5156504a", schema: "0001", reserved: "0000", sequence: "0000000000000002", length };
  const digits = Object.values({ ...header, digest: sha256(text), ...fields }).join("");
  return Buffer.concat([Buffer.from(digits, "hex"), Buffer.from(text)]);
}

it("frames records in the stored format, and reads them back whatever the reserved field holds", () => {
  expect(frameRecoveryRecord(record(2))).toEqual(frame(record(2)));
  const journal = Buffer.concat([encodeRecoveryJournal([record(1)]), frame(record(2), { reserved: "ffff" })]);
  expect(inspectRecoveryJournal(journal)).toEqual({ records: [record(1), record(2)], validBytes: journal.length });
});

it.each([
  ["partial-header", Buffer.alloc(51)],
  ["magic", Buffer.alloc(52)],
  ["schema", frame(record(2), { schema: "0002" })],
  ["length", frame(record(2), { sequence: "0020000000000000" })],
  ["length", frame(record(2), { length: "04000001" })],
  ["partial-payload", frame(record(2), { length: "04000000" })],
  ["checksum", frame(record(2), { digest: sha256("other") })],
  ["json", frame("{")],
  ["record", frame("null")],
  ["record", frame({ ...record(2), kindVersion: 2 })],
  ["record", frame({ ...record(2), kind: "snapshot" })],
  ["sequence", frame(record(3))],
  ["sequence", frame(record(1), { sequence: "0000000000000001" })],
])("stops at %s damage (%#)", (kind, damaged) => {
  const first = frameRecoveryRecord(record(1));
  const found = inspectRecoveryJournal(Buffer.concat([first, damaged]), { requireRecordVersions: true });
  expect(found).toEqual({ records: [record(1)], validBytes: first.length, tailDamage: { kind, offset: first.length } });
  expect(isRepairableTailDamage(found.tailDamage!)).toBe(kind.startsWith("partial"));
});

it("refuses to frame a record above 64 MiB", () => {
  expect(() => frameRecoveryRecord({ ...record(1), text: "x".repeat(64 * 1024 * 1024) })).toThrow("too large");
});
