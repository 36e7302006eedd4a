import type { PersistentDocument } from "../port.ts";
import type { NewRecoveryRecord } from "../recovery/journal/records.ts";
import type { DurabilityPort } from "../recovery/store/store.ts";

/** Appends a record in a document's name, and keeps the document's journal sequence up with it. */
export async function appendFor(
  document: PersistentDocument,
  recovery: DurabilityPort,
  record: NewRecoveryRecord,
): Promise<number> {
  const sequence = await recovery.appendRecord({ ...record, documentId: document.documentId });
  document.journalSequence = Math.max(document.journalSequence, sequence);
  return sequence;
}
