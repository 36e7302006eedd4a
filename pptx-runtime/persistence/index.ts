/** Saves open presentations safely, and keeps a journal from which unsaved work can be recovered. */
export { type DocumentState, newStateId, retainedBytes } from "./document-state.ts";
export {
  PersistenceCoordinatorError,
  RecoveryCoordinatorError,
  RecoveryStoreError,
  SaveQueueError,
} from "./errors.ts";
export { FileWorkspacePersistenceFactory, type PersistenceFactoryOptions } from "./factory.ts";
export type {
  CheckpointResult,
  DiscardResult,
  PathBindingCommit,
  PersistenceHealth,
  PersistencePort,
  PersistentDocument,
  RecoverySnapshot,
  SaveAsResult,
  SaveResult,
  SaveSnapshot,
  WorkspacePersistenceFactory,
} from "./port.ts";
export {
  type RecoveryDowngradeCandidate,
  readRecoveryDowngradeCheckpoint,
  scanRecoveryDowngradeCandidates,
} from "./recovery/downgrade-scan.ts";
export { type AbandonedWork, type Generations, reviewAbandonedWork } from "./recovery/generations.ts";
export { encodeRecoveryJournal, frameRecoveryRecord, inspectRecoveryJournal } from "./recovery/journal/frames.ts";
export type { NewRecoveryRecord } from "./recovery/journal/records.ts";
export { migrateRecoveryNamespaceV3 } from "./recovery/migration/migration.ts";
export { type RecoveredDocument, RecoveryCoordinator, type RecoveryResult } from "./recovery/recovery-coordinator.ts";
export { analyzeContentRecords } from "./recovery/replay/replay.ts";
export { incompleteSaveIds } from "./recovery/replay/save-history.ts";
export type { PersistedBlob } from "./recovery/store/blobs.ts";
export { inspectRecoveryGeneration } from "./recovery/store/inspection.ts";
export { type DurabilityPort, FileRecoveryStore } from "./recovery/store/store.ts";
export { ResilientPersistenceFactory } from "./resilient-factory.ts";
export { SaveQueue } from "./save-queue.ts";
export { DocumentPersistenceCoordinator } from "./saving/coordinator.ts";
