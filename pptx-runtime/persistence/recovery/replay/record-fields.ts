/** Reads the required fields of records. A missing one ends the replay. */
import { RecoveryCoordinatorError } from "../../errors.ts";
import { checkpointOf, isText, isWholeNumber, type RecoveryRecord } from "../journal/records.ts";

export function inconsistent(message: string): RecoveryCoordinatorError {
  return new RecoveryCoordinatorError("RECOVERY_STORE_CORRUPT", message);
}

export function integerField(record: RecoveryRecord, field: string): number {
  return checkedField(record, field, isWholeNumber);
}

export function stringField(record: RecoveryRecord, field: string): string {
  return checkedField(record, field, isText);
}

export function requiredCheckpoint(record: RecoveryRecord): string {
  const checkpoint = checkpointOf(record);
  if (checkpoint) return checkpoint;
  const message = `Content record ${record.journalSequence} has no deterministic checkpoint`;
  throw new RecoveryCoordinatorError("RECOVERY_CHECKPOINT_MISSING", message);
}

function checkedField<T>(record: RecoveryRecord, field: string, isValid: (value: unknown) => value is T): T {
  const value = record[field];
  if (isValid(value)) return value;
  throw inconsistent(`Recovery record ${record.journalSequence} has invalid ${field}`);
}
