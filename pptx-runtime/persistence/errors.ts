import { CodedError } from "../../shared/index.ts";

export class RecoveryStoreError extends CodedError<
  | "RECOVERY_STORE_CORRUPT"
  | "RECOVERY_STORE_UNAVAILABLE"
  | "RECOVERY_WRITE_FAILED"
  | "RECOVERY_BLOB_WRITE_FAILED"
  | "RECOVERY_SEQUENCE_INVALID"
  | "RECOVERY_READER_UNSUPPORTED"
  | "RECOVERY_GENERATION_CONFLICT"
> {}

export function corruptStore(message: string, options?: ErrorOptions): RecoveryStoreError {
  return new RecoveryStoreError("RECOVERY_STORE_CORRUPT", message, options);
}

export class RecoveryCoordinatorError extends CodedError<
  "RECOVERY_STORE_CORRUPT" | "RECOVERY_OWNERSHIP_CONFLICT" | "RECOVERY_CHECKPOINT_MISSING"
> {}

export class PersistenceCoordinatorError extends CodedError<
  | "PERSISTENCE_FAILED"
  | "PERSISTENCE_COMMIT_UNCERTAIN"
  | "PERSISTENCE_QUARANTINED"
  | "EXTERNAL_MODIFICATION"
  | "SERIALIZATION_FAILED"
> {
  /** The digest of the content that an unfinished save may have written to the target. */
  declare outputHash?: string;
}

export class SaveQueueError extends CodedError<
  "SAVE_QUEUE_SESSION_BUDGET" | "SAVE_QUEUE_SESSION_FULL" | "SAVE_QUEUE_WORKSPACE_BUDGET"
> {}
