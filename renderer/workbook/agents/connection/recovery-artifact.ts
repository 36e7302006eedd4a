import { isRecord } from "../../../../shared/index.ts";
import type { RecoveryWrite } from "../../../../shared/workbook/index.ts";

/** The changes by agents that were lost in a crash of the view. The host has kept them. */
export interface RecoveryArtifact {
  /** The id of these changes at the host. Empty if there are none. */
  readonly artifactId: string;
  readonly writes: readonly RecoveryWrite[];
}

const NONE: RecoveryArtifact = { artifactId: "", writes: [] };

function parseWrite(entry: unknown): RecoveryWrite | undefined {
  if (!isRecord(entry)) return undefined;
  const { operationId, partiallyApplied, operations, summary } = entry;
  const isWhole =
    Array.isArray(operations) &&
    typeof summary === "string" &&
    (operationId === undefined || typeof operationId === "string") &&
    (partiallyApplied === undefined || typeof partiallyApplied === "boolean");
  if (!isWhole) return undefined;
  return {
    operations,
    summary,
    ...(typeof operationId === "string" && { operationId }),
    ...(partiallyApplied === true && { partiallyApplied }),
  };
}

/** The changes depend on each other. If one is unreadable, none is used. */
export function parseRecoveryArtifact(resynced: unknown): RecoveryArtifact {
  const journal = isRecord(resynced) ? resynced.recoveryJournal : undefined;
  if (!isRecord(resynced) || !isRecord(journal) || !Array.isArray(journal.writes)) return NONE;
  const writes = journal.writes.flatMap((entry: unknown) => parseWrite(entry) ?? []);
  if (writes.length !== journal.writes.length) return NONE;
  const { recoveryArtifactId: id } = resynced;
  const artifactId = typeof id === "string" && id !== "" ? id : `${journal.workbookSessionId}:${journal.liveSha}`;
  return { artifactId, writes };
}
