import type { PersistentDocument } from "../port.ts";
import type { NewRecoveryRecord } from "../recovery/journal/records.ts";
import type { DurabilityPort } from "../recovery/store/store.ts";

/** Appends a record for a document, and updates the document's sequence number. */
export async function appendFor(
  document: PersistentDocument,
  recovery: DurabilityPort,
  record: NewRecoveryRecord,
): Promise<number> {
  const sequence = await recovery.appendRecord({ ...record, documentId: document.documentId });
  document.journalSequence = Math.max(document.journalSequence, sequence);
  return sequence;
}
